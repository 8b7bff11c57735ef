import { STAND_INS } from '../core/access/access'
import { feature } from '../core/settings/features'

// What some trades need besides buying and selling: each subject has a folder of its own, and a tab on one screen.

feature('ops2', { group: 'Selling', label: 'Appointments, rental, subcontractors, documents, quality' })

// Whoever works with one of them finds what is his on the screen.
STAND_INS.ops2 = ['sales', 'purch', 'stock']
