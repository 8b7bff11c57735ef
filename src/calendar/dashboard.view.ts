/*
 * Adds a card to the dashboard with the reminders due for the signed-in user up to a week from
 * today, and a button that begins a new one.
 */
import { onClick } from '../core/ui/actions'
import { CO } from '../core/ui/state'
import { addDays, today } from '../core/values/dates'
import { html } from '../core/values/html'
import { dashCards } from '../shell/dashboard.view'
import { go } from '../shell/menu/menu.view'
import { dueTasks } from './tasks'
import { taskModal, taskRow } from './tasks.view'

const MOST = 6

export function install() {
  dashCards.push({
    key: 'tasks',
    of: 'cal',
    title: 'Reminders & to-do',
    more: () => ({ label: 'Calendar', on: onClick(go, 'cal') }),
    draw() {
      // Undated reminders sort first in dueTasks, so they take their places before dated ones.
      const tasks = dueTasks(CO(), addDays(today(), 7)).slice(0, MOST)
      return html`
        ${tasks.length ? html`<ul class="rows low">${tasks.map(taskRow)}</ul>` : html`<p class="empty">Nothing due this week</p>`}
        <button class="btn" ${onClick(taskModal)}>+ Reminder</button>`
    },
  })
}
