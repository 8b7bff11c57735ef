/**
 * The groups of the menu with their colours, and the order of their reports. What isn't named there comes last. Only
 * users of the modules in `view` see them, unless a report says otherwise.
 */
export const REPORT_GROUPS = [
  {
    title: 'Accounts',
    color: '#0f766e',
    view: ['books', 'acc'],
    keys: [
      ...['pl', 'kpi', 'growth', 'pl_acc', 'bs', 'tb', 'gl', 'ledger_acc', 'journal', 'cf', 'ratios', 'budget'],
      ...[
        'ccpl',
        'ct',
        'fin',
        'vat',
        'cash',
        'day',
        'cashfc',
        'fxreval',
        'fxgl',
        'alerts',
        'docexp',
        'libexp',
        'leaserep',
      ],
      ...['deferrep', 'assetmoves'],
    ],
  },
  {
    title: 'Sales',
    color: '#c2410c',
    view: ['sales'],
    keys: [
      ...['sales', 'bycust', 'itemsales', 'spperf', 'hist', 'openord', 'custprof', 'projpl', 'projtime', 'svcrep'],
      ...['warrep', 'subsrep', 'custrisk', 'rentutil', 'giftrep', 'loyrep', 'tkrep'],
    ],
  },
  {
    title: 'Receivables',
    color: '#e11d48',
    view: ['sales', 'cust'],
    keys: ['recv', 'stmt', 'aging', 'payrep', 'progbill', 'balconf'],
  },
  {
    title: 'Purchases & payables',
    color: '#7c3aed',
    view: ['purch', 'supp'],
    keys: [
      ...['purch', 'payb', 'sstmt', 'paging', 'paymade', 'purchreg', 'expsupp', 'suppperf', 'retention', 'leadtime'],
      ...['insprep', 'match3', 'ppv', 'reqrep'],
    ],
  },
  { title: 'Expenses', color: '#db2777', view: ['exp'], keys: ['expcat', 'explist', 'fleetcost', 'maintrep'] },
  {
    title: 'Stock',
    color: '#0e7490',
    view: ['stock', 'items'],
    keys: [
      ...['stock', 'ledger', 'low', 'itemprofit', 'bywh', 'batches', 'prodperf', 'wip', 'demand', 'ncrrep', 'fifo'],
      ...['landrep', 'reserved'],
    ],
  },
  {
    title: 'Compliance & system',
    color: '#475569',
    view: ['books', 'acc'],
    keys: ['peppolready', 'pdcreg', 'auditlog', 'pendappr', 'taxsum'],
  },
  {
    title: 'More reports',
    color: '#0f766e',
    view: [],
    keys: ['stockage', 'movement', 'pricelist', 'contacts', 'serials', 'interest', 'assetreg', 'taskrep'],
  },
  {
    title: 'HR reports',
    color: '#c026d3',
    view: ['hr'],
    keys: [
      ...['h_dir', 'h_sum', 'h_join', 'h_leave', 'h_dept', 'h_desig', 'h_status', 'h_contract', 'docexp', 'att'],
      ...['h_daily', 'h_month', 'h_abs', 'h_late', 'h_ot', 'h_lvsum', 'h_lvbal', 'h_lvhist', 'h_turn', 'h_head'],
      ...['projhrs', 'uniformrep', 'statpay', 'hirerep', 'revrep', 'trainrep', 'claimrep'],
    ],
  },
  {
    title: 'Payroll reports',
    color: '#0f766e',
    view: ['payroll'],
    keys: [
      ...['p_sum', 'p_emp', 'payreg', 'p_gross', 'p_net', 'p_basic', 'p_allow', 'p_ded', 'p_ot', 'p_unpaid', 'p_adv'],
      ...['p_paystat', 'p_bank', 'p_slip', 'p_jnl', 'p_dept', 'p_site', 'p_recon', 'p_adj', 'empdue', 'empled'],
      ...['payheads', 'advgiven', 'absrep'],
    ],
  },
] as const satisfies readonly {
  /**
   * Shown as the heading of the group, and also its name in code: `Group` is made of these texts.
   */
  title: string
  /**
   * A CSS colour, handed to the style of the heading. It doesn't identify a group, since Accounts,
   * More reports and Payroll reports share one.
   */
  color: string
  /**
   * Names of modules, one or two for most groups. The list of More reports is empty, so that group
   * names no module of its own.
   */
  view: readonly string[]
  /**
   * The order here is the order in the menu; the spread lists inside only break up long lines. A
   * key may stand in two groups, as 'docexp' does under Accounts and HR reports, so a key alone
   * doesn't lead to one group. The type asks for strings only, so a misspelt key still compiles.
   */
  keys: readonly string[]
}[]

/**
 * The union of the titles above. It relies on `as const`, without which it would be plain
 * `string`, while `satisfies` checks the shape and keeps the exact texts. Renaming a title
 * therefore changes this type, and code that uses the old one no longer compiles.
 */
export type Group = (typeof REPORT_GROUPS)[number]['title']
