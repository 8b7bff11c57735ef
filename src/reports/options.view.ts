/*
 * Lets the user choose what the open report draws and which columns it shows. Opening the dialog
 * takes the report's options as a draft, each tick replaces the draft with a changed copy, and
 * only Apply puts it into the settings, under the key of that report. The draft is shared by all
 * of these steps, so the dialog has to open first.
 */
import { choose } from '../core/records/records'
import { repOpt } from '../core/settings/docoptions'
import { action, CHECKED, onChange, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal } from '../core/ui/dialogs'
import { CO, S, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { reportAccess, wholeReport } from './reports'
import { maySee } from './shaping'

type Options = ReturnType<typeof repOpt>

const TICKS = {
  chart: 'Show chart',
  zero: 'Show rows that are all zero',
  totals: 'Show totals row',
  land: 'Landscape PDF',
}

let draft: Options

const repOptSet = action('repOptSet', {}, (key: keyof typeof TICKS, on: boolean) => {
  draft = { ...draft, [key]: on }
})

/**
 * Columns are kept as the places that are hidden: with [2, 5], ticking 5 leaves [2], and unticking
 * 3 gives [2, 5, 3]. Taking the place out first keeps it from standing there twice.
 */
const repColumn = action('repColumn', {}, (at: number, on: boolean) => {
  const others = draft.hide.filter(hidden => hidden !== at)
  draft = { ...draft, hide: on ? others : [...others, at] }
})

const access = () => reportAccess(S.repTab ?? '')

const saveRepOpt = action('saveRepOpt', access, () => {
  choose(CO(), { repOpt: { ...SET().repOpt, [S.repTab ?? '']: draft } })
  closeModal(true)
})

export const repOptModal = action('repOptModal', access, () => {
  const company = CO()
  const key = S.repTab ?? ''
  const { title, cols } = wholeReport(company, key, S.rep ?? {})
  draft = repOpt(company, key)
  const drawTick = (label: string, on: boolean, change: ReturnType<typeof onChange>, isFixed = false) =>
    html`<label class="tick"><input type="checkbox" ${on && 'checked'} ${isFixed && 'disabled'} ${change}> ${label}</label>`
  // A column that the user may not see is passed over inside the map, not filtered out before it,
  // so the others keep the places that the draft stores. The first one is ticked and fixed, even
  // where its place is stored as hidden.
  const body = () => html`
    <div class="halves">
      <div class="ticks">
        ${(Object.keys(TICKS) as (keyof typeof TICKS)[]).map(tick => drawTick(TICKS[tick], draft[tick], onChange(repOptSet, tick, CHECKED)))}
      </div>
      <div class="ticks">
        <h3>Columns</h3>
        ${cols.map(
          (column, at) =>
            maySee(column) &&
            drawTick(column.label, !at || !draft.hide.includes(at), onChange(repColumn, at, CHECKED), !at),
        )}
      </div>
    </div>`
  openModal(`Report options · ${title}`, body, { footer: mainButton('Apply', onClick(saveRepOpt)) })
})
