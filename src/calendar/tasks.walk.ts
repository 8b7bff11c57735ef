/*
 * Puts one yearly reminder, due today, into the company it gets.
 */
import type { Company } from '../core/company'
import { put } from '../core/records/records'
import { newTask } from './tasks'

export default (company: Company) => put(company, 'tasks', { ...newTask('Renew the trade licence'), repeat: 'yearly' })
