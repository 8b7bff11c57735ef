/*
 * Holds a fixed table of payment channels and finds an employee's key into it.
 */
import type { Employee } from '../../core/staff'

/** The ways in which salaries are paid. */
export const CHANNELS = {
  c3: { name: 'C3 card', color: '#0ea5e9' },
  lulu: { name: 'Lulu Exchange', color: '#16a34a' },
  bank: { name: 'Bank (WPS)', color: '#7c3aed' },
  cash: { name: 'Cash', color: '#d97706' },
} as const

/**
 * An empty channel falls back to bank, too.
 */
export const chOf = ({ payChannel }: Employee): keyof typeof CHANNELS => payChannel || 'bank'
