/** A menu and its open submenus, controlled with the pointer and the keyboard. */
import type { MenuRequest, MenuRow } from './rows'

interface Panel {
  element: HTMLElement
  /** The rows that can be highlighted. */
  entries: Entry[]
  highlighted?: Entry
}

interface Entry {
  row: MenuRow
  element: HTMLElement
}

/** How long the pointer may take to cross other rows on its way to an open submenu. */
const CROSSING_MS = 150
/** The distance from a panel to the window's edge. */
const MARGIN = 4
/** The space around a panel's rows. */
const PADDING = 4

export function createCascade(layer: HTMLElement, request: MenuRequest, close: (chosen?: number) => void) {
  const panels: Panel[] = []
  let crossing: number | undefined

  const first = addPanel(request.rows)
  place(first.element, request.x, request.x, request.y)
  highlight(first, request.fromKeyboard ? first.entries[0] : undefined)
  return { press }

  function press(key: string) {
    clearTimeout(crossing)
    const panel = panels.findLast(({ highlighted }) => highlighted) ?? first
    const { entries, highlighted } = panel
    const at = highlighted ? entries.indexOf(highlighted) : -1
    const following = [...entries.slice(at + 1), ...entries.slice(0, at + 1)]
    switch (key) {
      case 'ArrowDown':
        return highlight(panel, following[0])
      case 'ArrowUp':
        return highlight(panel, entries.at(Math.max(at, 0) - 1))
      case 'Home':
        return highlight(panel, entries[0])
      case 'End':
        return highlight(panel, entries.at(-1))
      case 'ArrowRight':
        return highlighted?.row.rows && enter(panel, highlighted)
      case 'Enter':
      case ' ':
        return highlighted && enter(panel, highlighted)
      case 'ArrowLeft':
        return leave(panel)
      case 'Escape':
        return panel === first ? close() : leave(panel)
      case 'Tab':
      case 'F10':
        return close()
    }
    const named = following.find(({ row }) => row.label[0]?.toLowerCase() === key.toLowerCase())
    if (named) highlight(panel, named)
  }

  function enter(panel: Panel, entry: Entry) {
    if (!entry.row.rows) return close(entry.row.id)
    const submenu = pointAt(panel, entry)!
    highlight(submenu, submenu.entries[0])
  }

  function leave(panel: Panel) {
    const parent = panels[panels.indexOf(panel) - 1]
    if (parent) highlight(parent, parent.highlighted)
  }

  /** Highlights a row, and closes the panel's open submenus. */
  function highlight(panel: Panel, entry: Entry | undefined) {
    for (const { element } of panels.splice(panels.indexOf(panel) + 1)) element.remove()
    const before = panel.highlighted
    before?.element.classList.remove('highlighted')
    if (before?.row.rows) before.element.ariaExpanded = 'false'
    panel.highlighted = entry
    entry?.element.classList.add('highlighted')
    ;(entry ?? panel).element.focus()
  }

  /** Highlights a row and opens its submenu. */
  function pointAt(panel: Panel, entry: Entry): Panel | undefined {
    highlight(panel, entry)
    if (!entry.row.rows) return undefined
    entry.element.ariaExpanded = 'true'
    const submenu = addPanel(entry.row.rows)
    submenu.element.ariaLabel = entry.row.label
    const { left, right, top } = entry.element.getBoundingClientRect()
    place(submenu.element, right + PADDING / 2, left - PADDING / 2, top - PADDING)
    return submenu
  }

  function addPanel(rows: MenuRow[]): Panel {
    const panel: Panel = { element: part('menu'), entries: [] }
    panel.element.onpointerenter = () => clearTimeout(crossing)
    for (const row of rows) {
      const entry = { row, element: panel.element.appendChild(drawRow(row)) }
      if (row.separator || !row.enabled) continue
      panel.entries.push(entry)
      followPointer(panel, entry)
    }
    panels.push(panel)
    layer.append(panel.element)
    return panel
  }

  function followPointer(panel: Panel, entry: Entry) {
    // This listens to movement, so that a menu that opens under a resting pointer still follows the keyboard.
    entry.element.onpointermove = () => {
      clearTimeout(crossing)
      if (panel.highlighted === entry) return
      if (panel === panels.at(-1)) pointAt(panel, entry)
      else crossing = window.setTimeout(() => pointAt(panel, entry), CROSSING_MS)
    }
    entry.element.onpointerleave = () => {
      if (panel === panels.at(-1) && panel.highlighted === entry) highlight(panel, undefined)
    }
    entry.element.onclick = () => (entry.row.rows ? pointAt(panel, entry) : close(entry.row.id))
  }
}

function drawRow({ separator, label, enabled, shortcut, rows }: MenuRow): HTMLElement {
  if (separator) return part('separator')
  const row = part('menuitem')
  row.appendChild(document.createElement('span')).textContent = label
  if (shortcut) row.appendChild(document.createElement('kbd')).textContent = shortcut
  if (!enabled) row.ariaDisabled = 'true'
  if (rows) Object.assign(row, { ariaHasPopup: 'menu', ariaExpanded: 'false' })
  return row
}

const part = (role: string) => Object.assign(document.createElement('div'), { role, tabIndex: -1 })

/**
 * Places a panel to the right of `start` or, if there is no room, to the left of `end`. It always stays within the
 * window.
 */
function place(panel: HTMLElement, start: number, end: number, top: number) {
  const { offsetWidth: width, offsetHeight: height } = panel
  const left = start + width + MARGIN <= innerWidth ? start : end - width
  const within = (wanted: number, room: number) => `${Math.max(MARGIN, Math.min(wanted, room - MARGIN))}px`
  panel.style.left = within(left, innerWidth - width)
  panel.style.top = within(top, innerHeight - height)
}
