import * as alerts from './alerts/alerts'
import * as alertCards from './alerts/alerts.view'
import * as asking from './alerts/asking.view'
import * as alertReports from './alerts/reports'
import * as approvals from './approvals/approvals.view'
import * as heldDocs from './approvals/documents.view'
import * as holding from './approvals/holding'
import * as apprRules from './approvals/rules.view'
import * as aiConnection from './assistant/connection.view'
import * as auto from './automation/auto.view'
import * as batches from './automation/batches.view'
import * as campaigns from './automation/campaigns/campaigns.view'
import * as patterns from './automation/patterns.view'
import * as autoRules from './automation/rules/rules.view'
import * as ruleRuns from './automation/rules/run'
import * as scheduled from './automation/schedules'
import * as schedules from './automation/schedules.view'
import * as subReport from './automation/subscriptions/report'
import * as subscriptions from './automation/subscriptions/subscriptions.view'
import * as templates from './automation/templates.view'
import * as books from './books/accounting/books.view'
import * as budgets from './books/accounting/budgets.view'
import * as chart from './books/accounting/chart.view'
import * as cheques from './books/accounting/cheques.view'
import * as costCentres from './books/accounting/costcentres.view'
import * as ledger from './books/accounting/ledger.view'
import * as ledgers from './books/accounting/ledgers.view'
import * as lock from './books/accounting/lock.view'
import * as reconciliation from './books/accounting/reconciliation.view'
import * as vouchers from './books/accounting/vouchers.view'
import * as closed from './books/closing/closed'
import * as closing from './books/closing/closing'
import * as periodClose from './books/closing/closing.view'
import * as dataCheck from './books/closing/datacheck.view'
import * as group from './books/group/group.view'
import * as mirror from './books/group/mirror'
import * as moving from './books/moving/moving.view'
import * as calendar from './calendar/calendar.view'
import * as taskDashboard from './calendar/dashboard.view'
import * as tasks from './calendar/tasks.view'
import { runEach } from './core/records/lists'
import * as counter from './counter/counter.view'
import * as giftCards from './counter/giftcards'
import * as points from './counter/points'
import * as receipts from './counter/receipt.view'
import * as retail from './counter/retail.view'
import * as drawer from './counter/shifts'
import * as shifts from './counter/shifts.view'
import * as spending from './counter/spending.view'
import * as till from './counter/till.view'
import * as demo from './demo/demo.view'
import * as webDemo from './demo/webdemo.view'
import * as billing from './documents/billing'
import * as copying from './documents/changes/copying.view'
import * as versions from './documents/changes/versions'
import * as versionCards from './documents/changes/versions.view'
import * as docDashboard from './documents/dashboard.view'
import * as adding from './documents/editor/adding.view'
import * as draft from './documents/editor/draft.view'
import * as editor from './documents/editor/editor.view'
import * as filling from './documents/editor/filling.view'
import * as kept from './documents/editor/kept.view'
import * as photos from './documents/editor/photos.view'
import * as docFile from './documents/files/docfile.view'
import * as docInternal from './documents/files/internal.view'
import * as lockedPdf from './documents/files/lockedpdf.view'
import * as docPassword from './documents/files/password.view'
import * as quickExport from './documents/files/quickexport.view'
import * as folders from './documents/folders/folders.view'
import * as allDocs from './documents/lists/alldocs.view'
import * as docBin from './documents/lists/bin.view'
import * as oldBin from './documents/lists/classic.view'
import * as docLists from './documents/lists/documents.view'
import * as docSearch from './documents/lists/search.view'
import * as docPreview from './documents/output/preview.view'
import * as docFields from './documents/settings/docfields.view'
import * as labels from './documents/settings/labels.view'
import * as texts from './documents/settings/texts.view'
import * as typeNames from './documents/settings/typenames.view'
import * as finding from './experience/finding.view'
import * as gettingStarted from './experience/gettingstarted.view'
import * as help from './experience/help.view'
import * as languages from './experience/languages/languages.view'
import * as homePages from './experience/layouts/layouts.view'
import * as motion from './experience/motion.view'
import * as recent from './experience/recent.view'
import * as foundRecords from './experience/records.view'
import * as accounts from './finance/accounts.view'
import * as assets from './finance/assets/assets.view'
import * as assetBooks from './finance/assets/booking'
import * as bankFeed from './finance/bank/feed.view'
import * as moneyCalendar from './finance/calendar.view'
import * as moneyDashboard from './finance/dashboard.view'
import * as rates from './finance/exchange/rates.view'
import * as revaluation from './finance/exchange/revaluation.view'
import * as expenses from './finance/expenses/expenses.view'
import * as mileage from './finance/expenses/mileage.view'
import * as interest from './finance/late/interest.view'
import * as reminders from './finance/late/reminder.view'
import * as deferralBooks from './finance/loans/deferrals'
import * as deferrals from './finance/loans/deferrals.view'
import * as leaseBooks from './finance/loans/leases'
import * as leases from './finance/loans/leases.view'
import * as loanBooks from './finance/loans/loans'
import * as loans from './finance/loans/loans.view'
import * as chequePrinting from './finance/payments/cheque.view'
import * as owed from './finance/payments/dues'
import * as payFiles from './finance/payments/payfile.view'
import * as payments from './finance/payments/payments.view'
import * as pettyCash from './finance/petty/petty'
import * as petty from './finance/petty/petty.view'
import * as carbon from './fleet/carbon.view'
import * as fleet from './fleet/fleet.view'
import * as fleetReport from './fleet/report'
import * as importing from './imports/importing.view'
import * as rawData from './imports/rawdata.view'
import * as inbox from './insights/inbox.view'
import * as reading from './insights/reading.view'
import * as oldItems from './inventory/classic.view'
import * as costMethod from './inventory/costmethod.view'
import * as stockDashboard from './inventory/dashboard.view'
import * as stockEntries from './inventory/entries.view'
import * as items from './inventory/items/items.view'
import * as priceLists from './inventory/items/pricelists.view'
import * as stock from './inventory/stock.view'
import * as leads from './leads/leads.view'
import * as devConsole from './online/console/console.view'
import * as designer from './online/console/designer.view'
import * as supportAccess from './online/console/support.view'
import * as consoleTabs from './online/console/tabs.view'
import * as apiDocs from './online/keys/apidocs'
import * as apiKeys from './online/keys/keys.view'
import * as partyPages from './online/portal/portal.view'
import * as sync from './online/sync/sync.view'
import * as cloud from './online/users/cloud.view'
import * as installing from './online/users/install.view'
import * as onlineUsers from './online/users/signin.view'
import * as signup from './online/users/signup.view'
import * as twoFactor from './online/users/twofactor.view'
import * as welcome from './online/users/welcome.view'
import * as progressBilling from './operations/contracts/progress'
import * as contractReports from './operations/contracts/reports'
import * as subcontractBooks from './operations/contracts/subcontracts'
import * as subcontracts from './operations/contracts/subcontracts.view'
import * as opsDashboard from './operations/dashboard.view'
import * as libraryReport from './operations/library/report'
import * as maintenanceReport from './operations/maintenance/report'
import * as operations from './operations/operations.view'
import * as qualityReports from './operations/quality/reports'
import * as rentalReport from './operations/rental/reports'
import * as oldParties from './parties/classic.view'
import * as parties from './parties/parties.view'
import * as salespersons from './parties/salespersons.view'
import * as staffCalendar from './payroll/calendar.view'
import * as staffDashboard from './payroll/dashboard.view'
import * as charges from './payroll/pay/charges'
import * as salariesAhead from './payroll/pay/expected'
import * as attendanceCodes from './payroll/screens/codes.view'
import * as salaryComponents from './payroll/screens/components.view'
import * as dues from './payroll/screens/dues.view'
import * as employees from './payroll/screens/employees.view'
import * as staffEntries from './payroll/screens/entry.view'
import * as gratuities from './payroll/screens/gratuity.view'
import * as papers from './payroll/screens/papers.view'
import * as payDashboard from './payroll/screens/paydash.view'
import * as payslips from './payroll/screens/payslips.view'
import * as payrollSettings from './payroll/screens/settings.view'
import * as staff from './payroll/screens/staff.view'
import * as statutory from './payroll/screens/statutory.view'
import * as salarySheet from './payroll/sheet/sheet.view'
import * as salarySheetPaper from './payroll/sheet/sheetpdf.view'
import * as timesheet from './payroll/timesheet/timesheet.view'
import * as employeeApp from './people/app/app.view'
import * as claims from './people/claims/claims.view'
import * as hiring from './people/hiring/hiring.view'
import * as timeClock from './people/imports/clock/clock.view'
import * as staffImports from './people/imports/imports.view'
import * as reviews from './people/reviews/reviews.view'
import * as training from './people/training/training.view'
import * as bilingual from './printing/bilingual'
import * as printing from './printing/printing.view'
import * as bilingualCard from './printing/settings/bilingual.view'
import * as checklist from './printing/settings/checklist.view'
import * as paperLooks from './printing/settings/looks.view'
import * as paperMarks from './printing/settings/marks.view'
import * as payQR from './printing/settings/payqr.view'
import * as privacy from './privacy/privacy.view'
import * as bomChanges from './production/bom/changes'
import * as making from './production/entries'
import * as shopFloor from './production/floor/floor.view'
import * as jobCards from './production/floor/jobcard.view'
import * as subcontracting from './production/floor/subcontracting.view'
import * as productionPlan from './production/planning/mps'
import * as production from './production/production.view'
import * as productionReports from './production/reports'
import * as projectDialogs from './projects/dialogs.view'
import * as projectRules from './projects/projects'
import * as projects from './projects/projects.view'
import * as projectReports from './projects/reports'
import * as projectStock from './projects/stock'
import * as blanket from './purchasing/blanket'
import * as blanketOrders from './purchasing/blanket.view'
import * as buying from './purchasing/buying'
import * as landing from './purchasing/landing'
import * as matching from './purchasing/matching'
import * as procurement from './purchasing/procurement.view'
import * as procurementReports from './purchasing/reports'
import * as approvalReport from './reports/approvals'
import * as auditReports from './reports/audit'
import * as assetReports from './reports/books/assets'
import * as ledgerReports from './reports/books/balances'
import * as cashBook from './reports/books/cash'
import * as cashReports from './reports/books/cashflow'
import * as balanceChanges from './reports/books/changes.view'
import * as chequeReports from './reports/books/cheques'
import * as corporateTax from './reports/books/corporatetax.view'
import * as entryReports from './reports/books/entries'
import * as exchangeReports from './reports/books/exchange'
import * as forecast from './reports/books/forecast'
import * as planReports from './reports/books/plans'
import * as statementReports from './reports/books/statements'
import * as taxReturn from './reports/books/taxreturn'
import * as taxSummary from './reports/books/taxsummary'
import * as ownReports from './reports/builder/builder.view'
import * as reportsShown from './reports/hiding.view'
import * as trend from './reports/insights/comparing'
import * as customerProfit from './reports/insights/customers'
import * as insights from './reports/insights/insights.view'
import * as kpis from './reports/insights/kpi'
import * as supplierPerformance from './reports/insights/suppliers'
import * as reports from './reports/reports.view'
import * as favourites from './reports/saved/favourites.view'
import * as savedReports from './reports/saved/savedreports.view'
import * as statement from './reports/saved/statement.view'
import * as reportSchedules from './reports/schedules/schedules.view'
import * as attendanceReports from './reports/staff/attendance'
import * as dayReports from './reports/staff/days'
import * as headcountReports from './reports/staff/headcount'
import * as payingReports from './reports/staff/paying'
import * as payrollReports from './reports/staff/payroll'
import * as peopleReports from './reports/staff/people'
import * as staffRegisters from './reports/staff/registers'
import * as salaryReports from './reports/staff/salaries'
import * as fifoReport from './reports/stock/fifo'
import * as godownReports from './reports/stock/godowns'
import * as movementReports from './reports/stock/movement'
import * as reservedReport from './reports/stock/reserved'
import * as stockReports from './reports/stock/stock'
import * as taskReport from './reports/tasks'
import * as ageing from './reports/trade/ageing'
import * as partyBalances from './reports/trade/balances'
import * as confirmations from './reports/trade/confirmations.view'
import * as dayBook from './reports/trade/daybook'
import * as einvoiceReport from './reports/trade/einvoices'
import * as expenseReports from './reports/trade/expenses'
import * as itemReports from './reports/trade/items'
import * as lookups from './reports/trade/lists'
import * as orderReport from './reports/trade/orders'
import * as paymentReports from './reports/trade/payments'
import * as profitReports from './reports/trade/profit'
import * as purchaseReports from './reports/trade/purchases'
import * as spendingReports from './reports/trade/registers'
import * as retailReports from './reports/trade/retail'
import * as salesReports from './reports/trade/sales'
import * as statements from './reports/trade/statements'
import * as serviceStock from './service/completing'
import * as serviceEquipment from './service/equipment.view'
import * as serviceJob from './service/job.view'
import * as serviceReports from './service/reports'
import * as service from './service/service.view'
import * as bin from './shell/bin.view'
import * as dashboard from './shell/dashboard.view'
import * as auditCard from './shell/data/auditcard.view'
import * as backup from './shell/data/backup.view'
import * as clearing from './shell/data/clearing.view'
import * as copies from './shell/data/copies.view'
import * as dataFolder from './shell/data/datafolder.view'
import * as date from './shell/data/date.view'
import * as encryption from './shell/data/encryption.view'
import * as keysCard from './shell/data/keyscard.view'
import * as unsaved from './shell/data/unsaved.view'
import * as favouriteScreens from './shell/menu/favourites.view'
import * as keys from './shell/menu/keys.view'
import * as letters from './shell/menu/letters.view'
import * as menuBar from './shell/menu/menubar.view'
import * as search from './shell/menu/search.view'
import * as records from './shell/records.view'
import * as companies from './shell/settings/companies.view'
import * as company from './shell/settings/company.view'
import * as features from './shell/settings/features.view'
import * as layoutChoice from './shell/settings/layout.view'
import * as lists from './shell/settings/lists.view'
import * as numbering from './shell/settings/numbering.view'
import * as region from './shell/settings/region.view'
import * as screenLooks from './shell/settings/screen.view'
import * as tools from './shell/settings/tools.view'
import * as settings from './shell/settings.view'
import * as sorting from './shell/sorting.view'
import * as roleCards from './shell/users/rolecards.view'
import * as signin from './shell/users/signin.view'
import * as users from './shell/users/users.view'
import * as window from './shell/window.view'
import * as ediOrders from './shops/edi/edi.view'
import * as shops from './shops/shops.view'
import * as supportReport from './support/figures'
import * as support from './support/support.view'
import * as countryRules from './tax/countryrules.view'
import * as einvoices from './tax/einvoices/einvoices.view'
import * as einvoiceFiles from './tax/einvoices/file.view'
import * as einvoiceSettings from './tax/einvoices/settings.view'
import * as extraTaxes from './tax/extrataxes'
import * as extraTaxCards from './tax/extrataxes.view'
import * as gst from './tax/gst'
import * as supply from './tax/gst.view'
import * as taxCodes from './tax/taxcodes.view'

/** Every module in its order. */
const modules: { install(): void }[] = [
  ...[window, keys, signin, records, bin, settings, users, roleCards],
  ...[company, features, tools, region, numbering, companies, lists],
  ...[dataFolder, backup, moving, rawData, clearing, encryption, copies, auditCard, keysCard, unsaved, date, menuBar],
  ...[paperLooks, bilingual, bilingualCard, checklist, paperMarks, payQR, texts],
  ...[tasks, calendar, moneyCalendar],
  ...[
    billing,
    docLists,
    allDocs,
    docSearch,
    draft,
    kept,
    editor,
    adding,
    photos,
    filling,
    copying,
    docPreview,
    docBin,
    labels,
    docFields,
  ],
  ...[lockedPdf, docPassword, docFile, quickExport],
  ...[leads],
  ...[
    patterns,
    templates,
    scheduled,
    schedules,
    batches,
    auto,
    subscriptions,
    subReport,
    campaigns,
    ruleRuns,
    autoRules,
  ],
  ...[importing, parties, salespersons, items, stockEntries, stock, priceLists, costMethod],
  ...[
    owed,
    payments,
    payFiles,
    chequePrinting,
    reminders,
    interest,
    expenses,
    mileage,
    reading,
    accounts,
    bankFeed,
    pettyCash,
    petty,
  ],
  ...[buying, procurement, inbox, matching, landing, blanket, blanketOrders, procurementReports],
  ...[making, bomChanges, productionPlan, production, jobCards, subcontracting, shopFloor, productionReports],
  ...[subcontractBooks, progressBilling, subcontracts, operations, fleet],
  ...[projectRules, projectStock, projectDialogs, projects, projectReports],
  ...[serviceStock, serviceJob, serviceEquipment, service, serviceReports],
  ...[support, supportReport],
  ...[shops, ediOrders],
  ...[books, ledgers, chart, vouchers, ledger, reconciliation, cheques, budgets, costCentres, lock],
  ...[closed, closing, periodClose, dataCheck, mirror, group],
  ...[assetBooks, assets, loanBooks, loans, leaseBooks, leases, deferralBooks, deferrals],
  ...[gst, supply, countryRules, taxCodes, taxSummary],
  ...[rates, revaluation],
  ...[printing, extraTaxes, extraTaxCards],
  ...[einvoices, einvoiceFiles, einvoiceSettings],
  ...[giftCards, points, drawer, till, counter, shifts, receipts, retail, spending],
  // What a save replaces is kept when all others have completed it.
  ...[holding, heldDocs, approvals, apprRules, versions, versionCards],
  ...[
    staff,
    employees,
    timesheet,
    papers,
    attendanceCodes,
    payDashboard,
    salarySheet,
    salarySheetPaper,
    salaryComponents,
  ],
  ...[
    charges,
    salariesAhead,
    staffEntries,
    payslips,
    dues,
    gratuities,
    payrollSettings,
    statutory,
    staffImports,
    timeClock,
  ],
  staffCalendar,
  ...[claims, hiring, reviews, training, employeeApp],
  // What is noted of a document stands behind what has to be done with it.
  docInternal,
  ...[
    docDashboard,
    moneyDashboard,
    stockDashboard,
    staffDashboard,
    opsDashboard,
    gettingStarted,
    motion,
    homePages,
    demo,
    webDemo,
    dashboard,
    taskDashboard,
  ],
  ...[insights, favourites, savedReports, ownReports, balanceChanges, carbon, statement],
  ...[
    reports,
    reportsShown,
    profitReports,
    statementReports,
    entryReports,
    ledgerReports,
    cashReports,
    corporateTax,
    forecast,
    planReports,
    exchangeReports,
  ],
  ...[
    taxReturn,
    cashBook,
    dayBook,
    salesReports,
    itemReports,
    partyBalances,
    statements,
    ageing,
    confirmations,
    paymentReports,
    orderReport,
  ],
  ...[kpis, trend, customerProfit, supplierPerformance, reportSchedules],
  assetReports,
  ...[contractReports, rentalReport, libraryReport, qualityReports, fleetReport, maintenanceReport],
  ...[
    purchaseReports,
    spendingReports,
    expenseReports,
    stockReports,
    godownReports,
    reservedReport,
    chequeReports,
    auditReports,
    approvalReport,
  ],
  ...[fifoReport, movementReports, lookups, taskReport],
  ...[retailReports, einvoiceReport, attendanceReports, payrollReports, peopleReports, staffRegisters],
  ...[headcountReports, dayReports, salaryReports, payingReports],
  ...[layoutChoice, languages, screenLooks, letters, sorting, privacy, aiConnection],
  ...[alerts, alertReports, alertCards, asking],
  ...[oldParties, oldItems, oldBin, folders, typeNames],
  ...[search, favouriteScreens, help, recent, foundRecords, finding],
  ...[sync, cloud, onlineUsers, signup, twoFactor, installing, welcome],
  ...[apiDocs, apiKeys, partyPages],
  ...[devConsole, consoleTabs, designer, supportAccess],
]

/** A module that fails leaves the others working. */
export const install = () => runEach(modules.map(module => module.install))
