/** The keys that lead through a window, as people know them from their browser. */

export interface KeyPress {
  key: string
  ctrlKey: boolean
  metaKey: boolean
  altKey: boolean
  shiftKey: boolean
  /** The key is being held down. */
  repeat: boolean
}

/** What the keys can do at this moment. */
export interface ChromeShortcuts<Tab> {
  newChat: () => void
  closeActiveTab: () => void
  /** Absent where there is no way back or forward. */
  goBack?: () => void
  goForward?: () => void
  toggleSidebar: () => void
  /** In the order in which the person sees them. */
  tabs: readonly Tab[]
  activeTab: Tab | undefined
  activateTab: (tab: Tab) => void
}

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

/** What a key press does. Nothing for a key that isn't the window's: others may want it. */
export function chromeShortcut<Tab>(press: KeyPress, can: ChromeShortcuts<Tab>): (() => void) | undefined {
  if (press.altKey || !(press.ctrlKey || press.metaKey)) return undefined
  const activate = (tab: Tab | undefined) => tab && (() => can.activateTab(tab))
  if (press.shiftKey) {
    const step = STEPS[press.key]
    return step ? activate(neighbourTab(can, step)) : undefined
  }
  const once = (act: (() => void) | undefined) => (press.repeat && act ? () => {} : act)
  const key = press.key.toLowerCase()
  switch (key) {
    case 't':
      return once(can.newChat)
    case 'w':
      return once(can.closeActiveTab)
    case 'b':
      return once(can.toggleSidebar)
    case '[':
      return can.goBack
    case ']':
      return can.goForward
    case '9':
      return activate(can.tabs.at(-1))
    default:
      return /^[1-8]$/.test(key) ? activate(can.tabs[Number(key) - 1]) : undefined
  }
}

/** Wraps around. Without an active tab the first one counts as active. */
function neighbourTab<Tab>({ tabs, activeTab }: ChromeShortcuts<Tab>, step: number): Tab | undefined {
  const at = Math.max(0, activeTab === undefined ? 0 : tabs.indexOf(activeTab))
  return tabs.at((at + step) % tabs.length)
}
