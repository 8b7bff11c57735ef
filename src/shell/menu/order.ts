/** The side menu: heads with the keys of their screens, in order. What isn't registered or allowed is left out. */
export const MENU: { sec: string; keys: string[] }[] = [
  {
    sec: 'Work',
    keys: [
      ...['dash', 'pos', 'retail', 'crm', 'support', 'sales', 'subs', 'shop', 'edi', 'einv', 'mkt', 'proj', 'svc'],
      ...['purch', 'proc', 'exp', 'petty', 'fleet', 'ops2', 'pay', 'appr', 'stock', 'mfg'],
    ],
  },
  { sec: 'People', keys: ['cust', 'supp', 'hr', 'payroll', 'items', 'sp'] },
  { sec: 'Money', keys: ['acc', 'books'] },
  { sec: 'Insight', keys: ['bi', 'rep', 'rbuild', 'cal', 'auto', 'autor', 'privacy', 'set'] },
]

/** The Tools Box: groups with the keys of their tiles. */
export const EB_GROUPS: { title: string; keys: string[] }[] = [
  {
    title: 'Sales',
    keys: ['ebdocs', 'cust', 'sp', 'crm', 'pos', 'retail', 'subs', 'shop', 'edi', 'einv', 'mkt'],
  },
  { title: 'Purchases & Expenses', keys: ['supp', 'proc', 'exp', 'petty', 'appr'] },
  { title: 'Inventory / Stock', keys: ['items', 'stock'] },
  { title: 'Production & Jobs', keys: ['mfg', 'proj', 'svc', 'ops2', 'fleet'] },
  { title: 'HR & Payroll', keys: ['hr', 'payroll'] },
  { title: 'Money & Accounts', keys: ['acc', 'pay', 'books'] },
  { title: 'Reports', keys: ['rep'] },
  { title: 'Automation', keys: ['auto', 'autor', 'cal'] },
  { title: 'General', keys: ['dash', 'support', 'bin', 'privacy', 'set'] },
]

/** The heads that most layouts put the screens under. Icons are those of tiles. */
export const LH: { key: string; title: string; ic: string; keys: string[] }[] = [
  { key: 'home', title: 'Home', ic: '🏠', keys: ['dash', 'cal', 'auto', 'autor'] },
  {
    key: 'sales',
    title: 'Sales',
    ic: '🛒',
    keys: ['sales', 'cust', 'sp', 'crm', 'pos', 'retail', 'subs', 'shop', 'edi', 'einv', 'mkt'],
  },
  { key: 'purch', title: 'Purchases', ic: '🚚', keys: ['purch', 'supp', 'proc', 'exp', 'petty', 'appr'] },
  { key: 'inv', title: 'Inventory', ic: '📦', keys: ['items', 'stock'] },
  { key: 'prod', title: 'Production', ic: '🏭', keys: ['mfg', 'proj', 'svc', 'ops2', 'fleet'] },
  { key: 'hr', title: 'HR & Payroll', ic: '👥', keys: ['hr', 'payroll'] },
  { key: 'acc', title: 'Accounts', ic: '🏦', keys: ['acc', 'pay', 'books'] },
  { key: 'rep', title: 'Reports', ic: '📊', keys: ['rep'] },
  { key: 'set', title: 'Settings', ic: '⚙', keys: ['set', 'privacy', 'support'] },
]

/** Kept out of the Tools Box: the Documents list shows what they hold. */
export const EB_HIDE = ['sales', 'purch']

/**
 * What tiles say and show where that isn't what the menu does. `holds` names in everyday words what is there, besides what
 * the screen says of itself: its tip tells them, and so the tile is found by them.
 */
export const TILES: Record<string, { n?: string; ic: string; holds?: string }> = {
  ebdocs: {
    ic: '🗂',
    holds: 'invoices, bills, quotations, orders, receipts, delivery notes, credit notes, returns',
  },
  sales: { ic: '🗂' },
  purch: { ic: '📥' },
  cust: { ic: '👤', holds: 'clients, debtors, late fees' },
  sp: { ic: '⭐', holds: 'salesmen' },
  crm: { ic: '📞', holds: 'prospects, enquiries, pipeline' },
  pos: { ic: '🛒', holds: 'cash sales, till, shift, barcode scanner' },
  retail: { ic: '🎁' },
  subs: { ic: '🔁', holds: 'recurring invoices, contracts' },
  shop: { ic: '🛍', holds: 'web shop, e-commerce, website' },
  supp: { ic: '💼', holds: 'vendors, creditors' },
  proc: { n: 'Purchase Requests & RFQ', ic: '📋', holds: 'purchase requests, goods received notes' },
  exp: { ic: '💸', holds: 'rent, fuel, mileage, bills without goods' },
  petty: { ic: '👛' },
  items: { ic: '📦', holds: 'goods, price list, catalogue, barcodes, units' },
  stock: { ic: '🏬', holds: 'inventory, warehouses, stock count, transfer, adjustment, reorder' },
  mfg: { ic: '🏭' },
  proj: { ic: '📐', holds: 'time log, job costs, service contracts' },
  svc: { ic: '🔧' },
  ops2: { ic: '🏗' },
  fleet: { ic: '🚚' },
  hr: { ic: '👥', holds: 'staff, visas, passports, holidays' },
  payroll: { ic: '💰', holds: 'salaries, wages, payslips, overtime, loans, end of service' },
  acc: { ic: '🏦', holds: 'bank accounts, cash in hand, money transfer' },
  pay: {
    n: 'Payments In / Out',
    ic: '💳',
    holds: 'receive money, pay bills, refunds, reminders, post-dated cheques, cheque printing',
  },
  books: {
    ic: '📒',
    holds: 'journal entries, bank statement, assets, depreciation, loans, leases, close and lock a month',
  },
  rep: { ic: '📊', holds: 'profit and loss, balance sheet, trial balance, aging, tax return, sales, purchases, stock' },
  auto: { ic: '📄', holds: 'recurring invoices, schedules, batches' },
  cal: { ic: '📅' },
  dash: { ic: '🏠', holds: 'home, overview, alerts' },
  support: { ic: '🎧', holds: 'complaints, questions, help desk' },
  privacy: { ic: '🛡', holds: 'wrong passwords, personal data' },
  set: { ic: '⚙', holds: 'logo, paper, tax, currency, exchange rates, passwords, restore, import' },
}

/** The menu bar: menus with the keys of their items, in groups. What isn't registered or allowed is left out. */
export const MENU_BAR: { title: string; groups: string[][] }[] = [
  {
    title: 'File',
    groups: [
      ['newDoc', 'newCompany', 'loadDoc'],
      ['backup', 'restore', 'import', 'export'],
      ['folder', 'copy', 'mirror', 'shortcut', 'install'],
      ['logout', 'quit'],
    ],
  },
  {
    title: 'Settings',
    groups: [
      ['folders'],
      ['company', 'region', 'number', 'lists', 'users', 'data', 'quickExport'],
      ['layout', 'language', 'look3d'],
    ],
  },
  { title: 'Customize Document', groups: [['look', 'docopt', 'labels', 'qr']] },
  {
    title: 'Tools',
    groups: [
      ['search', 'camera', 'batch', 'addresses'],
      ['sales', 'purch', 'stock', 'mfg', 'petty', 'books', 'payroll'],
    ],
  },
  {
    title: 'View',
    groups: [['reload'], ['larger', 'smaller', 'actualSize', 'fullScreen', 'developerTools']],
  },
  { title: 'Help', groups: [['help']] },
]

/** The ways to arrange the same screens, in the order in which they are offered. */
export const LAYOUTS: { key: string; label: string; description: string }[] = [
  { key: 'eb', label: 'Quarlo Tools Box', description: 'Tiles in groups, document list with a button row' },
  {
    key: 'classic',
    label: 'Classic side menu',
    description: 'One long menu on the left (the old Quarlo screen)',
  },
  {
    key: 'flow',
    label: 'Home workflow',
    description: 'A picture of the work: quote → deliver → invoice → receive',
  },
  {
    key: 'gateway',
    label: 'Gateway menu',
    description: 'Keyboard menu with letters and F-keys, Esc goes back',
  },
  { key: 'sidebar', label: 'Clean sidebar', description: '8 heads on the left, each opens its modules' },
  { key: 'rolecenter', label: 'Role center', description: 'Menus on top, counts that open the list' },
  { key: 'launchpad', label: 'Launchpad', description: 'Spaces on top, tiles with live numbers' },
  { key: 'dock', label: 'Dock + sidebar', description: 'Icon dock, module sidebar and a workspace' },
  { key: 'appgrid', label: 'App grid', description: 'Big app icons, like a phone home screen' },
  {
    key: 'qlcc',
    label: 'Quarlo Command Center',
    description: "Today's work, Ctrl+K command bar, live money – our own",
  },
]
