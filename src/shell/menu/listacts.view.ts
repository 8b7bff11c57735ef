import { onClick } from '../../core/ui/actions'
import { listPrint } from '../../core/ui/list/list'
import type { Html } from '../../core/values/html'
import type { Act } from './menu.view'

/** Takes a list away from its title band: `excel` saves all of its records. */
export const fileActs = (list: string, excel: Html): Act[] => [
  { label: 'Export Excel', title: 'All of them, whatever is sought below', on: excel },
  { label: 'Print list', title: 'What is found below', keys: 'Ctrl+P', on: onClick(listPrint, list) },
]
