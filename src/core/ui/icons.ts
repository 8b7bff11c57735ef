import arrowRightLeft from 'lucide-static/icons/arrow-right-left.svg?raw'
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw'
import banknote from 'lucide-static/icons/banknote.svg?raw'
import bell from 'lucide-static/icons/bell.svg?raw'
import briefcaseBusiness from 'lucide-static/icons/briefcase-business.svg?raw'
import calendarDays from 'lucide-static/icons/calendar-days.svg?raw'
import chartColumn from 'lucide-static/icons/chart-column.svg?raw'
import chevronDown from 'lucide-static/icons/chevron-down.svg?raw'
import clipboardList from 'lucide-static/icons/clipboard-list.svg?raw'
import construction from 'lucide-static/icons/construction.svg?raw'
import copy from 'lucide-static/icons/copy.svg?raw'
import copyPlus from 'lucide-static/icons/copy-plus.svg?raw'
import creditCard from 'lucide-static/icons/credit-card.svg?raw'
import download from 'lucide-static/icons/download.svg?raw'
import draftingCompass from 'lucide-static/icons/drafting-compass.svg?raw'
import ellipsis from 'lucide-static/icons/ellipsis.svg?raw'
import eye from 'lucide-static/icons/eye.svg?raw'
import factory from 'lucide-static/icons/factory.svg?raw'
import fileDown from 'lucide-static/icons/file-down.svg?raw'
import filePlus from 'lucide-static/icons/file-plus.svg?raw'
import filePlusCorner from 'lucide-static/icons/file-plus-corner.svg?raw'
import fileStack from 'lucide-static/icons/file-stack.svg?raw'
import folderOpen from 'lucide-static/icons/folder-open.svg?raw'
import gift from 'lucide-static/icons/gift.svg?raw'
import handCoins from 'lucide-static/icons/hand-coins.svg?raw'
import headphones from 'lucide-static/icons/headphones.svg?raw'
import highlighter from 'lucide-static/icons/highlighter.svg?raw'
import house from 'lucide-static/icons/house.svg?raw'
import keyRound from 'lucide-static/icons/key-round.svg?raw'
import landmark from 'lucide-static/icons/landmark.svg?raw'
import mail from 'lucide-static/icons/mail.svg?raw'
import minus from 'lucide-static/icons/minus.svg?raw'
import moveUpRight from 'lucide-static/icons/move-up-right.svg?raw'
import notebookText from 'lucide-static/icons/notebook-text.svg?raw'
import packageBox from 'lucide-static/icons/package.svg?raw'
import paperclip from 'lucide-static/icons/paperclip.svg?raw'
import pencil from 'lucide-static/icons/pencil.svg?raw'
import phone from 'lucide-static/icons/phone.svg?raw'
import plus from 'lucide-static/icons/plus.svg?raw'
import printer from 'lucide-static/icons/printer.svg?raw'
import receipt from 'lucide-static/icons/receipt.svg?raw'
import repeatSign from 'lucide-static/icons/repeat.svg?raw'
import rotateCcw from 'lucide-static/icons/rotate-ccw.svg?raw'
import search from 'lucide-static/icons/search.svg?raw'
import settings from 'lucide-static/icons/settings.svg?raw'
import share2 from 'lucide-static/icons/share-2.svg?raw'
import shield from 'lucide-static/icons/shield.svg?raw'
import shoppingCart from 'lucide-static/icons/shopping-cart.svg?raw'
import squarePen from 'lucide-static/icons/square-pen.svg?raw'
import star from 'lucide-static/icons/star.svg?raw'
import stickyNote from 'lucide-static/icons/sticky-note.svg?raw'
import trash2 from 'lucide-static/icons/trash-2.svg?raw'
import triangleAlert from 'lucide-static/icons/triangle-alert.svg?raw'
import truck from 'lucide-static/icons/truck.svg?raw'
import userRound from 'lucide-static/icons/user-round.svg?raw'
import usersRound from 'lucide-static/icons/users-round.svg?raw'
import wallet from 'lucide-static/icons/wallet.svg?raw'
import warehouse from 'lucide-static/icons/warehouse.svg?raw'
import wrench from 'lucide-static/icons/wrench.svg?raw'
import x from 'lucide-static/icons/x.svg?raw'
import { type Html, html, raw } from '../html'
import printer2 from './looks/printer-2.svg?raw'

const files = {
  'arrow-right-left': arrowRightLeft,
  'arrow-up': arrowUp,
  banknote,
  bell,
  'briefcase-business': briefcaseBusiness,
  'calendar-days': calendarDays,
  'chart-column': chartColumn,
  'chevron-down': chevronDown,
  'clipboard-list': clipboardList,
  construction,
  copy,
  'copy-plus': copyPlus,
  'credit-card': creditCard,
  download,
  'drafting-compass': draftingCompass,
  ellipsis,
  eye,
  factory,
  'file-down': fileDown,
  'file-plus': filePlus,
  'file-plus-corner': filePlusCorner,
  'file-stack': fileStack,
  'folder-open': folderOpen,
  gift,
  'hand-coins': handCoins,
  headphones,
  highlighter,
  house,
  'key-round': keyRound,
  landmark,
  mail,
  minus,
  'move-up-right': moveUpRight,
  'notebook-text': notebookText,
  package: packageBox,
  paperclip,
  pencil,
  phone,
  plus,
  printer,
  receipt,
  repeat: repeatSign,
  'rotate-ccw': rotateCcw,
  search,
  settings,
  'share-2': share2,
  shield,
  'shopping-cart': shoppingCart,
  'square-pen': squarePen,
  star,
  'sticky-note': stickyNote,
  'trash-2': trash2,
  'triangle-alert': triangleAlert,
  truck,
  'user-round': userRound,
  'users-round': usersRound,
  wallet,
  warehouse,
  wrench,
  x,
  'printer-2': printer2,
}

export type IconName = keyof typeof files

/** A line icon. Next to no words, the button needs a name for those who can't see it. */
export const icon = (name: IconName): Html => html`<svg class="ic" aria-hidden="true"><use href="#i-${name}"/></svg>`

/** Menus and tiles name their pictures by characters. */
const PICTURES: Record<string, IconName> = {
  '🗂': 'folder-open',
  '👤': 'user-round',
  '👥': 'users-round',
  '💼': 'briefcase-business',
  '⭐': 'star',
  '📞': 'phone',
  '🛒': 'shopping-cart',
  '🎁': 'gift',
  '🔁': 'repeat',
  '📋': 'clipboard-list',
  '💸': 'receipt',
  '👛': 'wallet',
  '📦': 'package',
  '🏬': 'warehouse',
  '🏭': 'factory',
  '📐': 'drafting-compass',
  '🔧': 'wrench',
  '🏗': 'construction',
  '🚚': 'truck',
  '💰': 'hand-coins',
  '🏦': 'landmark',
  '💳': 'credit-card',
  '📒': 'notebook-text',
  '📊': 'chart-column',
  '📄': 'file-stack',
  '📅': 'calendar-days',
  '🏠': 'house',
  '🎧': 'headphones',
  '🗑': 'trash-2',
  '🛡': 'shield',
  '⚙': 'settings',
}

/** The line icon that shows the same as a character, or the character itself. */
export const picture = (character: string): Html => {
  const name = PICTURES[character]
  return name ? icon(name) : html`<i class="ic" aria-hidden="true">${character}</i>`
}

const shapeIn = (svg: string) => svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1, svg.lastIndexOf('</svg>'))

/** The shapes, once for the whole page. */
export const iconShapes = () =>
  raw(
    Object.entries(files)
      .map(([name, svg]) => `<symbol id="i-${name}" viewBox="0 0 24 24">${shapeIn(svg)}</symbol>`)
      .join(''),
  )
