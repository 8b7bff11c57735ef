/*
 * Draws the settings card of a company's country rules and offers two actions that bring settings
 * back in line with them. Each drawing looks up the pack of the country in the settings, turns it
 * into rows of names and facts and hands those to `drawFacts`. Both actions work on the current
 * company: one saves its country anew, the other changes the tax rate alone. The card has no place
 * on the page until `install` has added it to the region tab.
 */
import { audit } from '../core/audit'
import { listed } from '../core/language/language'
import { type CountryPack, PACK_VERSION, packFor, standardRate, TAX_CATS } from '../core/money/packs'
import { changeSettings } from '../core/settings/changesettings'
import { action, onClick } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { drawFacts } from '../core/ui/facts'
import { CO, fdate, SET } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { PAYROLL_PACKS } from '../payroll/statutory/packs'
import { saveRegion } from '../shell/settings/region.view'
import { SET_CARDS } from '../shell/settings.view'

/** Gives the company everything again that its country brings along. */
const applyPack = action('applyPack', { edit: 'set' }, async () => {
  const company = CO()
  const { country } = company.settings
  // The country is saved unchanged, through the same function as the region settings. A falsy
  // answer ends the action here, so the audit entry and the message don't tell of something that
  // wasn't saved.
  if (!(await saveRegion({ country }))) return
  audit(company, 'Country pack applied', `${country} ${PACK_VERSION}`)
  toast('Country rules applied', 'ok')
})

/**
 * Rate and mark go in one change. With `taxRateManual` left on, the card would go on saying that
 * automatic dates are off.
 */
const autoRate = action('autoRate', { edit: 'set' }, () =>
  changeSettings(CO(), { taxRate: standardRate(SET().country, today()), taxRateManual: false }),
)

/**
 * The break stands before each text but the first, so two texts have one break between them and
 * none trails.
 */
const lines = (texts: readonly Html[] | readonly string[]) => texts.map((text, at) => html`${at > 0 && '\n'}${text}`)

/** What else comes with a country, and its payroll rules unless that names them. */
function alsoCovered({ iso, covered = [] }: CountryPack): readonly string[] {
  const payroll = PAYROLL_PACKS[iso]?.name
  // The search ignores case and finds the word anywhere, so a pack that speaks of payroll itself
  // gets no second line about it. The list is spread into a new one, because pushing would change
  // the pack that others read too.
  return payroll && !covered.some(text => /payroll/i.test(text)) ? [...covered, `Payroll: ${payroll}`] : covered
}

/** What the rules say, and what the company has to see to itself. */
function factsOf(pack: CountryPack): [name: string, fact: Html | string | false | undefined][] {
  const { tax, regLabel, std, rates, rateNote, cats, reg, retention, corpTax, einvoice, notCovered } = pack
  const covered = alsoCovered(pack)
  // The mark goes by place in the list, not by today's date, so it relies on `std` being in order
  // of date.
  const rows = std.map(
    ({ from, rate }, at) => html`from ${fdate(from)}: <b>${rate}%</b>${at === std.length - 1 && ' – in force now'}`,
  )
  const links = pack.sources.map(
    ([title, address]) => html`<a href="${address}" target="_blank" rel="noreferrer">${title}</a>`,
  )
  // Lists that may be empty give false instead of an empty fact.
  return [
    [`${tax} standard rate by date`, html`${lines(rows)}`],
    ['Rates used on items', html`${rates.map(rate => `${rate}%`).join(' · ')}${rateNote && `\n${rateNote}`}`],
    ['Categories', typed(listed(cats.map(cat => TAX_CATS[cat].name)))],
    [regLabel, reg?.hint ?? 'no tax number format in this pack'],
    ['Keep records', retention],
    ['Corporate tax', corpTax],
    [
      'E-invoicing',
      html`<b>${einvoice.std}</b>\n${einvoice.status}${einvoice.covered && html`\n<i>${einvoice.covered}</i>`}`,
    ],
    ['Also covered', covered.length > 0 && html`${lines(covered)}`],
    [
      'Not covered by Quarlo for this country',
      notCovered.length > 0 &&
        html`${lines(notCovered)}\n<span class="muted">(use your accountant / official portal)</span>`,
    ],
    ['Sources', links.length > 0 && html`${lines(links)}`],
  ]
}

function drawRules(): Html {
  const { country, packVer, taxRateManual } = SET()
  const pack = packFor(country)
  // A company without a noted version isn't called old. Any noted version that differs is,
  // whichever of the two is higher.
  const isOld = packVer !== undefined && packVer !== PACK_VERSION
  return html`
    <section class="topic" id="countryrules">
      <div>
        <h2>Country rules · ${pack.name} <span class="pill ${pack.full ? 'st-paid' : 'st-partial'}">${pack.full ? 'full pack' : 'basic – not checked'}</span></h2>
        <p class="muted">Pack ${PACK_VERSION}${pack.checked && ` · facts checked ${fdate(pack.checked)}`}. Saved documents keep their own tax %; new documents use the rate in force on their date.${taxRateManual && html` <b>You set the tax rate by hand</b> – automatic dates are off.`}</p>
        ${isOld && html`<p><b>Country rules were updated</b> (your company uses ${packVer}).</p>`}
        ${pack.noVat && html`<p><b>${pack.noVat}</b></p>`}
      </div>
      <div class="row">
        ${taxRateManual && html`<button class="btn" ${onClick(autoRate)}>Use automatic rate by date</button>`}
        <button class="btn" ${onClick(applyPack)}>${isOld ? 'Apply updated rules' : 'Apply country defaults again'}</button>
      </div>
      ${drawFacts(factsOf(pack))}
      <p class="muted">These are software settings, not tax advice. Check rates and deadlines with your tax adviser.</p>
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'region', draw: drawRules })
}
