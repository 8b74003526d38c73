/** The numbered tabs of a terminal pane, and their shortcuts. */
import { terminalLimits } from '../../lib/terminal/limits'

export interface TerminalTab {
  number: number
  /** If null, the shell starts in the home folder. */
  projectPath: string | null
}

export interface TerminalTabs {
  tabs: readonly TerminalTab[]
  selected: number | null
  /** Numbers are never reused. */
  next: number
}

export type TabAction =
  { type: 'new'; projectPath: string | null } | { type: 'select' | 'close'; number: number }

type KeyPress = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

export const firstTabs = (projectPath: string | null): TerminalTabs => ({
  tabs: [{ number: 1, projectPath }],
  selected: 1,
  next: 2,
})

export const isFull = ({ tabs }: TerminalTabs): boolean => tabs.length >= terminalLimits.maxTabs

export function changeTabs(state: TerminalTabs, action: TabAction): TerminalTabs {
  const { tabs, selected, next } = state
  if (action.type === 'new') {
    if (isFull(state)) return state
    return {
      tabs: [...tabs, { number: next, projectPath: action.projectPath }],
      selected: next,
      next: next + 1,
    }
  }
  const at = tabs.findIndex(({ number }) => number === action.number)
  if (at < 0) return state
  if (action.type === 'select') return { ...state, selected: action.number }
  const heir = (tabs[at + 1] ?? tabs[at - 1])?.number ?? null
  return {
    tabs: tabs.filter((_, index) => index !== at),
    selected: selected === action.number ? heir : selected,
    next,
  }
}

/**
 * Undefined for a key that belongs to the shell, such as any with Control alone, which erases words and swaps letters
 * there.
 */
export function actionOfKey(
  { key, altKey, ctrlKey, metaKey, shiftKey }: KeyPress,
  { tabs, selected }: TerminalTabs,
  projectPath: string | null,
): TabAction | undefined {
  if (altKey) return undefined
  const isChord = metaKey ? !ctrlKey && !shiftKey : ctrlKey && shiftKey
  const letter = isChord && key.toLowerCase()
  if (letter === 't') return { type: 'new', projectPath }
  if (letter === 'w' && selected !== null) return { type: 'close', number: selected }
  if (key !== 'Tab' || !ctrlKey || metaKey || tabs.length < 2) return undefined
  const at = tabs.findIndex(({ number }) => number === selected)
  return { type: 'select', number: tabs.at((at + (shiftKey ? -1 : 1)) % tabs.length)!.number }
}
