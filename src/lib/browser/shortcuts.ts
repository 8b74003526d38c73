/** Which keys and mouse buttons control the browser, in its pages and in the pane around them. */

export interface BrowserKey {
  type: string
  isAutoRepeat?: boolean
  key: string
  code?: string
  meta?: boolean
  control?: boolean
  alt?: boolean
  shift?: boolean
}

/** "mod" is Command or Control. */
const ACTIONS = {
  escape: 'stop',
  'mod+tab': 'next-tab',
  'mod+shift+tab': 'prev-tab',
  'alt+arrowleft': 'back',
  'alt+arrowright': 'forward',
  'mod+alt+arrowleft': 'prev-tab',
  'mod+alt+arrowright': 'next-tab',
  'mod+alt+i': 'open-devtools',
  'mod+l': 'focus-url',
  'mod+\\': 'toggle-chat',
  'mod+t': 'new-tab',
  'mod+shift+t': 'reopen-tab',
  'mod+w': 'close-tab',
  'mod+r': 'reload',
  'mod+shift+r': 'force-reload',
  'mod+f': 'find',
  'mod+g': 'find-next',
  'mod+shift+g': 'find-prev',
  'mod+shift+c': 'copy-url',
  'mod+=': 'zoom-in',
  'mod++': 'zoom-in',
  'mod+shift+=': 'zoom-in',
  'mod+shift++': 'zoom-in',
  'mod+-': 'zoom-out',
  'mod+_': 'zoom-out',
  'mod+shift+-': 'zoom-out',
  'mod+shift+_': 'zoom-out',
  'mod+0': 'zoom-reset',
  'mod+)': 'zoom-reset',
  'mod+shift+0': 'zoom-reset',
  'mod+shift+)': 'zoom-reset',
  'mod+[': 'back',
  'mod+]': 'forward',
} as const

export type NamedAction = (typeof ACTIONS)[keyof typeof ACTIONS]
export type SwitchTabAction = `switch-tab:${string}`
export type BrowserAction = NamedAction | SwitchTabAction

/** On a Mac, Option and an arrow move the caret by words. Leaving the page instead would lose the typed text. */
const isTextKey = (keys: string, platform?: string) => platform === 'darwin' && keys.startsWith('alt+')

export function resolveBrowserShortcut(input: BrowserKey, platform?: string): BrowserAction | null {
  const { type, isAutoRepeat, key, code, meta, control, alt, shift } = input
  if (type !== 'keyDown' || isAutoRepeat || (key === 'Tab' && meta)) return null
  // With another alphabet, the key's place gives its letter.
  const letter = /^[ -~]+$/.test(key) ? key : (code ?? key).replace(/^(Key|Digit)/, '')
  // On a Mac, Option and a key give another character.
  const name = code === 'Backslash' ? '\\' : alt && code === 'KeyI' ? 'i' : letter.toLowerCase()
  const keys = [(meta || control) && 'mod', alt && 'alt', shift && 'shift', name].filter(Boolean).join('+')
  if (/^mod\+[1-9]$/.test(keys)) return `switch-tab:${name}`
  return Object.hasOwn(ACTIONS, keys) && !isTextKey(keys, platform)
    ? ACTIONS[keys as keyof typeof ACTIONS]
    : null
}

export const resolveMouseNavButton = ({ type, button }: { type: string; button?: string }) =>
  type === 'mouseUp' && (button === 'back' || button === 'forward') ? button : null

export const switchesTab = (action: BrowserAction): action is SwitchTabAction =>
  action.startsWith('switch-tab:')

/** 9 always means the last tab. */
export function tabToSwitchTo<Tab>(action: SwitchTabAction, tabs: readonly Tab[]): Tab | undefined {
  const number = Number(action.at(-1))
  return tabs.at(number === 9 ? -1 : number - 1)
}

/**
 * The keys that a page never gets, in the shell's spelling. They are fixed when a view is made, so those that aren't
 * always used (Escape, the digits, the next match) also reach the page.
 */
export const withheldKeys = (platform: string): string[] => keysFor(/^(?!stop|find-)/, platform)

/** The withheld keys after which the person types into a field of the pane. */
export const leavingKeys = (platform: string): string[] => keysFor(/^(focus-url|new-tab|find)$/, platform)

const keysFor = (actions: RegExp, platform: string) =>
  Object.entries(ACTIONS)
    .filter(([keys, action]) => actions.test(action) && !isTextKey(keys, platform))
    .flatMap(([keys]) =>
      ['mod', platform === 'darwin' ? 'ctrl' : 'meta'].map(held => keys.replace('mod', held)),
    )
