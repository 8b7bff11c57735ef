/*
 * Turns the name of a role into the boxes that a user gets: a level for each module and a 0 or 1
 * for each right. Built-in roles are written as short lists of words, which `rolePreset` spreads
 * over `PERM_MODULES` and `RIGHT_KEYS`; roles made by an Admin come from the store's meta and are
 * looked up first. The checks in access.ts fall back on these rights where a user has none of his
 * own, but read levels from the user's record only. The rest is wording and the order of the role
 * list, which grants nothing.
 */
import { ST } from '../store'
import type { User } from './users'

/**
 * 'edit' includes 'view': whoever asks for 'view' is content with anything but 'none'.
 */
export type Level = 'none' | 'view' | 'edit'
/**
 * By key of the module. A missing key isn't yet 'none': `levelOf` first tries the module named in
 * `like`.
 */
export type Levels = Record<string, Level>

/** A part of the program that a user may see, or also change. */
export interface PermModule {
  /**
   * Stored in the `perms` of users and custom roles, so changing a key cuts off their levels. It
   * can't hold a space, because the lists in `ROLES` are split there.
   */
  key: string
  /**
   * Also stands in the texts of refusals, as in "You can only view Purchases".
   */
  name: string
  /** The older module whose level counts for users from before this one was there. */
  like?: string
}

/** In the order of the user dialog. */
export const PERM_MODULES: PermModule[] = [
  { key: 'dash', name: 'Dashboard' },
  { key: 'pos', name: 'POS' },
  { key: 'sales', name: 'Sales documents' },
  { key: 'purch', name: 'Purchases' },
  { key: 'exp', name: 'Expenses' },
  { key: 'pay', name: 'Payments' },
  { key: 'stock', name: 'Stock' },
  { key: 'cust', name: 'Customers' },
  { key: 'supp', name: 'Suppliers' },
  { key: 'items', name: 'Items' },
  { key: 'hr', name: 'HR management (staff, attendance, leave)' },
  { key: 'payroll', name: 'Payroll (salaries, bank details, pay runs)', like: 'hr' },
  { key: 'ts', name: 'Timesheets & attendance', like: 'hr' },
  { key: 'sp', name: 'Salespersons' },
  { key: 'acc', name: 'Cash & bank' },
  { key: 'books', name: 'Accounting' },
  { key: 'rep', name: 'Reports' },
  { key: 'auto', name: 'Templates & auto' },
  { key: 'set', name: 'Settings' },
]

/** What a user may do wherever he works, in the order of the user dialog. */
export const RIGHTS = {
  del: 'Delete entries & documents',
  editSaved: 'Change documents & entries after saving',
  backdate: 'Enter or change old dates',
  price: 'Change selling prices on invoices',
  discount: 'Give discounts',
  cost: 'See cost price, profit & P&L',
  export: 'Excel, CSV, e-mail & backup',
  approve: 'Approve payroll & pay salaries',
  print: 'Print & PDF (documents, reports, payslips)',
  import: 'Import data from Excel / CSV',
} as const
export type Right = keyof typeof RIGHTS
/**
 * `Object.keys` only promises strings, hence the cast. The order is that of `RIGHTS`.
 */
export const RIGHT_KEYS = Object.keys(RIGHTS) as Right[]
/**
 * 0 and missing differ: 0 refuses even what the role allows, while a missing right leaves the
 * answer to the role.
 */
export type UserRights = Partial<Record<Right, 0 | 1>>

/** Fills the boxes of a user. */
export interface Role {
  /**
   * Users are stored with this name, so under a new one they would find no preset.
   */
  name: string
  /** Keys of modules, those that come later too; or all that `view` doesn't name. */
  edit?: string | '*'
  /**
   * A module named here is only viewed, even if `edit` covers it. With '*', it is what remains for
   * modules that `edit` doesn't name.
   */
  view?: string | '*'
  /**
   * Keys of `RIGHTS` with a space between them, '*' for all of them, or '' for none.
   */
  rights: string | '*'
}

/**
 * `rolePreset` walks the modules and rights, not these words, so a word that is no key there fills
 * no box. The titles of Admins have no entries, as they are looked up as 'Admin'.
 */
export const ROLES: Role[] = [
  { name: 'Admin', edit: '*', rights: '*' },
  { name: 'Accountant', edit: '*', view: 'set', rights: '*' },
  {
    name: 'Sales',
    edit: 'dash pos sales cust items crm',
    view: 'stock rep',
    rights: 'editSaved discount export print',
  },
  { name: 'Cashier', edit: 'pos', view: 'items cust', rights: 'export print' },
  {
    name: 'Store',
    edit: 'stock items purch supp',
    view: 'dash rep sales crm',
    rights: 'editSaved cost export print',
  },
  { name: 'HR', edit: 'hr ts', view: 'dash rep', rights: 'editSaved backdate export approve print import' },
  { name: 'HR officer', edit: 'hr ts', view: 'dash rep', rights: 'editSaved backdate export approve print import' },
  { name: 'Timekeeper', edit: 'ts', view: 'hr', rights: 'editSaved' },
  { name: 'Payroll', edit: 'payroll', view: 'hr dash rep', rights: 'editSaved backdate export' },
  { name: 'Viewer', view: '*', rights: 'export print' },
  {
    name: 'Finance Manager',
    edit: 'dash books acc pay exp rep auto',
    view: 'sales purch cust supp items stock payroll hr sp set crm',
    rights: 'del editSaved backdate cost export print approve import',
  },
  {
    name: 'HR Manager',
    edit: 'hr ts',
    view: 'dash rep',
    rights: 'editSaved backdate export print approve import',
  },
  {
    name: 'Payroll Manager',
    edit: 'payroll',
    view: 'hr ts dash rep acc',
    rights: 'editSaved backdate export print approve import',
  },
  {
    name: 'Sales Manager',
    edit: 'sales cust crm pos sp',
    view: 'dash items stock rep pay',
    rights: 'editSaved price discount cost export print approve import',
  },
  { name: 'Sales Executive', edit: 'sales cust crm', view: 'dash items stock', rights: 'discount print export' },
  {
    name: 'Purchase Manager',
    edit: 'purch supp items',
    view: 'dash stock exp rep pay',
    rights: 'editSaved cost approve export print import',
  },
  {
    name: 'Inventory Manager',
    edit: 'stock items',
    view: 'dash purch sales supp rep crm',
    rights: 'editSaved cost export print import',
  },
  { name: 'Warehouse Staff', edit: 'stock', view: 'items purch sales crm', rights: 'print' },
  { name: 'POS Cashier', edit: 'pos', view: 'items cust', rights: 'print' },
  { name: 'Employee', rights: '' },
  { name: 'Auditor', view: '*', rights: 'cost export print' },
  { name: 'Custom role', rights: '' },
]

/** Titles of Admins. */
export const ROLE_ADMIN_TITLES: readonly string[] = ['Company Owner', 'Company Admin']

/** How the list of roles is divided. What isn't named here stands at its end. */
export const ROLE_GROUPS: { title: string; roles: string[] }[] = [
  { title: 'Company', roles: [...ROLE_ADMIN_TITLES] },
  { title: 'Finance', roles: ['Finance Manager', 'Accountant'] },
  { title: 'HR & payroll', roles: ['HR Manager', 'Payroll Manager', 'Timekeeper'] },
  { title: 'Sales', roles: ['Sales Manager', 'Sales Executive', 'POS Cashier'] },
  { title: 'Purchasing & stock', roles: ['Purchase Manager', 'Inventory Manager', 'Warehouse Staff'] },
  { title: 'Other', roles: ['Auditor', 'Viewer', 'Employee', 'Custom role'] },
  {
    title: 'Older names (still work)',
    roles: ['Admin', 'Sales', 'Cashier', 'Store', 'HR', 'HR officer', 'Payroll'],
  },
]

/**
 * Explains roles to people; what they really allow is in `ROLES`, so a change there needs its text
 * changed here by hand. 'Admin' has no entry of its own, as `roleName` gives a title for it.
 */
export const ROLE_DESC: Record<string, string> = {
  'Company Owner': 'Everything in this company: all modules, users and settings. Not the platform Developer.',
  'Company Admin': 'Same rights as the owner for daily work, users and settings.',
  Accountant: 'All books, trade, stock, reports and payroll; approves. No user management.',
  'Finance Manager': 'Accounting, cash & bank, payments, expenses, reports; sees payroll cost; approves.',
  'HR Manager': 'Employees, attendance, leave, documents; approves timesheets. No salaries or bank details.',
  'Payroll Manager': 'Salaries, pay runs, bank files, payslips; approves payroll. Sees employees.',
  HR: 'Employees, attendance and leave; approves timesheets. No salaries or bank details.',
  'HR officer': 'Employees, attendance and leave; approves timesheets. No salaries or bank details.',
  Timekeeper: 'Marks attendance & hours; sees the list of employees.',
  Payroll: 'Salaries, pay runs and bank details. Sees employees; approves nothing.',
  'Sales Manager': 'Quotations, invoices, customers, POS, leads; prices, discounts, approvals.',
  'Sales Executive': 'Sales documents and customers; no price changes.',
  Sales: 'Quotations, invoices, customers, items and the till; discounts, no price changes.',
  Cashier: 'Till only; sees items and customers.',
  'Purchase Manager': 'Purchases, suppliers, items; approves purchases.',
  'Inventory Manager': 'Stock and items; sees cost.',
  Store: 'Stock, items, purchases and suppliers; sees cost.',
  'Warehouse Staff': 'Stock moves only.',
  'POS Cashier': 'Till only.',
  Employee: 'No screens in the office app – uses the employee app for own payslips, leave and attendance.',
  Auditor: 'Sees everything, changes nothing; can export.',
  Viewer: 'Sees everything but cost and profit, changes nothing; can export.',
  'Custom role': 'Start empty and tick what this person needs.',
}

/** The users that most companies have: a role, what people call it, and what it is for. */
export const ROLE_INFO = [
  ['Admin', 'Owner / Admin', 'Everything, users & settings'],
  ['Accountant', 'Accountant', 'All books, reports, payroll – no user management'],
  ['HR officer', 'HR / payroll officer', 'Employees, timesheets and leave – no salaries or bank details'],
  ['Timekeeper', 'Site supervisor / timekeeper', 'Only marks attendance & hours'],
  ['Sales', 'Salesman', 'Quotations, invoices, customers'],
  ['Cashier', 'Cashier', 'POS counter only'],
  ['Store', 'Storekeeper', 'Stock, items, purchases'],
  ['Auditor', 'Auditor', 'Sees and exports everything, changes nothing'],
  ['Viewer', 'Viewer', 'Read only'],
] as const

/** What people call a role. Admins have titles of their own. */
export const roleTitle = (name: string): string =>
  ROLE_INFO.find(([role]) => role === name && role !== 'Admin')?.[1] ?? name

/** What stands where for which kind of action, as the user dialog explains it. */
export const RIGHT_GROUPS: readonly (readonly [action: string, explanation: string])[] = [
  ['View · Create · Edit', 'Screens table: Hidden / View / Edit for each module. Edit includes creating.'],
  ['Edit after saving', 'Right “Change documents & entries after saving”'],
  ['Delete', 'Right “Delete entries & documents”'],
  [
    'Approve · Reject',
    'Right “Approve”: pay runs, timesheets, approval requests (server checks pay runs and timesheets)',
  ],
  ['Print', 'Right “Print & PDF”'],
  ['Export', 'Right “Excel, e-mail & backup”'],
  ['Import', 'Right “Import data”'],
  ['Post', 'Accounting = Edit (journals); pay runs post when approved'],
  ['Reverse', 'Credit notes / returns with Edit; reversing a saved entry needs “Change after saving”'],
  ['Configure', 'Settings = Edit'],
  ['Manage users', 'Company Owner / Company Admin only (server checks)'],
]

/** A role that an Admin made. */
export interface CustomRole {
  /**
   * Identifies the role: `storeRole` replaces the one of the same name. It also refuses built-in
   * names, but a stored role that has one still goes before the built-in.
   */
  name: string
  /**
   * May lack modules; `rolePreset` fills those with 'none'.
   */
  perms: Levels
  /**
   * A right that is missing here stays missing in the preset, so `hasRight` refuses it, except for
   * printing, which then follows export.
   */
  rights: UserRights
}

declare module '../store' {
  interface StoreMeta {
    /**
     * Absent until a role is stored, so readers need a fallback. The list is read-only: changes go
     * through `chooseMeta` with a new one.
     */
    readonly customRoles?: readonly CustomRole[]
  }
}

/**
 * Reads the store at each call, so a role counts as soon as it is stored, and the store has to be
 * open.
 */
export const customRole = (name: string): CustomRole | undefined =>
  ST.meta.customRoles?.find(role => role.name === name)

/**
 * Compares whole words: searching the text itself would find `pay` in 'payroll' and open Payments
 * to the Payroll role. A missing list names nothing.
 */
const names = (listed: string | undefined, key: string) => listed === '*' || listed?.split(' ').includes(key)

function levelIn({ edit, view }: Role, module: string): Level {
  // Has to come before `edit`: an Accountant has edit '*' and view 'set', which makes Settings
  // 'view' and the rest 'edit'. The '*' is left for the end, or it would hide every module named
  // in `edit`.
  if (view !== '*' && names(view, module)) return 'view'
  if (names(edit, module)) return 'edit'
  return view === '*' ? 'view' : 'none'
}

/** The boxes that a role fills; nothing for a role that isn't there any more. */
export function rolePreset(name: string): { perms: Levels; rights: UserRights } | undefined {
  // Asked first, so that a custom role counts before a built-in one of the same name.
  const custom = customRole(name)
  if (custom) {
    // A module that the role doesn't mention gets an explicit 'none'. For a user with these boxes,
    // `levelOf` then doesn't ask the older module.
    const none = Object.fromEntries(PERM_MODULES.map(({ key }) => [key, 'none' as const]))
    // Both are new objects, so ticking boxes in the result doesn't change the stored role.
    return { perms: { ...none, ...custom.perms }, rights: { ...custom.rights } }
  }
  // Both titles stand for the one Admin entry; the title itself is kept with the user.
  const role = ROLES.find(role => role.name === (ROLE_ADMIN_TITLES.includes(name) ? 'Admin' : name))
  if (!role) return
  // Every right gets a number, so a built-in role leaves nothing open. Payroll has export but not
  // print: its print is 0, and `hasRight` doesn't go on to ask about export.
  const rights = RIGHT_KEYS.map(key => [key, names(role.rights, key) ? 1 : 0])
  return {
    perms: Object.fromEntries(PERM_MODULES.map(({ key }) => [key, levelIn(role, key)])),
    rights: Object.fromEntries(rights),
  }
}

/** The entry of the role list that a user stands for. */
export const roleName = ({ role, title }: Pick<User, 'role' | 'title'>) =>
  role === 'Admin' ? title || 'Company Admin' : role

/**
 * The titles count too, so no custom role can be saved as 'Company Owner'.
 */
export const builtInRole = (name: string) => ROLE_ADMIN_TITLES.includes(name) || ROLES.some(role => role.name === name)

/** What the role list offers for a user, under its headings. */
export function roleOptions(user: Pick<User, 'role' | 'title'>): { title: string; roles: string[] }[] {
  const own = ST.meta.customRoles?.map(({ name }) => name) ?? []
  // Names that an Admin's own roles use are taken out here, as they follow under their own
  // heading. `map` and `filter` make new lists, so `ROLE_GROUPS` stays as it is when groups are
  // added below.
  const groups = ROLE_GROUPS.map(({ title, roles }) => ({
    title,
    roles: roles.filter(name => builtInRole(name) && !own.includes(name)),
  }))
  groups.push({ title: 'Your roles', roles: own })
  // Collected after "Your roles" is added, or a user's custom role would be listed again under
  // "More".
  const offered = groups.flatMap(({ roles }) => roles)
  // A role that is gone stays with the users who had it, or the list would show another one for them.
  const others = [...ROLES.map(({ name }) => name), roleName(user)].filter(name => !offered.includes(name))
  // The user's role may also be a built-in one that no heading names; the set keeps it from
  // standing there twice.
  groups.push({ title: 'More', roles: [...new Set(others)] })
  // Headings with nothing under them are left out, such as "Your roles" before there are any.
  return groups.filter(({ roles }) => roles.length)
}
