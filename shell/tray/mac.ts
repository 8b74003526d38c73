import { startMacHelper } from '../system/macHelper'
import type { StatusItem } from '.'

export async function createStatusItem(chosen: (id: number) => void): Promise<StatusItem> {
  const { send, end } = startMacHelper(SCRIPT, chosen)
  return { update: send, remove: end }
}

const SCRIPT = `
const AS_WIDE_AS_NEEDED = -1
const statusItem = $.NSStatusBar.systemStatusBar.statusItemWithLength(AS_WIDE_AS_NEEDED)
// Digits of equal width, because otherwise a countdown would shift its neighbours every second.
statusItem.button.font = $.NSFont.monospacedDigitSystemFontOfSizeWeight(0, 0)

function hear({ title, rows }) {
  if (title !== undefined) statusItem.button.title = title
  if (rows) statusItem.menu = menuOf(rows)
}

function menuOf(rows) {
  const menu = $.NSMenu.alloc.init
  menu.autoenablesItems = false
  for (const row of rows) menu.addItem(row.separator ? $.NSMenuItem.separatorItem : itemOf(row))
  return menu
}

const MODIFIERS = { '⇧': 1 << 17, '⌃': 1 << 18, '⌥': 1 << 19, '⌘': 1 << 20 }

function itemOf({ id, label, enabled, shortcut = '', rows }) {
  const signs = [...shortcut]
  const key = signs.filter(sign => !MODIFIERS[sign]).join('').toLowerCase()
  const item = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, 'chosen:', key.length === 1 ? key : '')
  item.keyEquivalentModifierMask = signs.reduce((mask, sign) => mask | (MODIFIERS[sign] || 0), 0)
  item.enabled = enabled
  item.tag = id
  if (rows) item.submenu = menuOf(rows)
  else item.target = receiver
  return item
}`
