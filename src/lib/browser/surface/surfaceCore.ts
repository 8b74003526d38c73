/** What all parts of a surface share: its tabs and signals, the position of their views, and the listeners. */
import type { LoadOptions, Rectangle } from '../../../../shell'
import type { BrowserDownloadItem, BrowserSurfaceState } from '../../../types'
import { MAX_TABS } from '../limits'
import type { SurfaceOptions } from './options'
import { serializeSession } from './session'
import { describeTab, hasPage, type Tab, takeAddressBack } from './tab'

export type ActionFamily =
  'close' | 'move' | 'activate' | 'history' | 'reload' | 'stop' | 'zoom' | 'find' | 'mute'

const UNTOUCHED = {
  visible: false,
  agentActive: false,
  agentStep: '',
  hoverUrl: '',
  findOpen: false,
  urlFocusSeq: 0,
  findSeq: 0,
  copiedSeq: 0,
  noRoomSeq: 0,
  chatToggleSeq: 0,
}

/** The state of a window whose browser hasn't been used. */
export const EMPTY_SURFACE: BrowserSurfaceState = {
  tabs: [],
  activeTabId: null,
  ...UNTOUCHED,
  canOpenTab: true,
  canReopenTab: false,
  downloads: [],
}

const IS_WRITING = `document.activeElement.matches('textarea, [contenteditable="true"], input')`

export class SurfaceCore {
  /** From left to right. */
  readonly tabs: Tab[] = []
  /** Newest last. */
  readonly closedTabs: { url: string; index: number }[] = []
  readonly downloads: BrowserDownloadItem[] = []
  readonly shown = { ...UNTOUCHED }
  readonly listeners = new Set<(state: BrowserSurfaceState) => void>()
  readonly failures = new Map<ActionFamily, string>()
  active: Tab | undefined
  isDestroyed = false
  #bounds: Rectangle | undefined

  constructor(readonly options: SurfaceOptions) {}

  get isFull(): boolean {
    return this.tabs.length >= MAX_TABS
  }

  tab(id: number | undefined): Tab | undefined {
    return this.tabs.find(tab => tab.id === id)
  }

  tabOrActive(id: number | undefined): Tab | undefined {
    return this.tab(id ?? this.active?.id)
  }

  /** Without a tab it returns false and notes `no_tab` as the family's last failure. */
  act(family: ActionFamily, tab: Tab | undefined, action: (tab: Tab) => unknown): boolean {
    if (!tab) return this.fail(family, 'no_tab')
    this.failures.delete(family)
    action(tab)
    return true
  }

  fail(family: ActionFamily, reason: string): false {
    this.failures.set(family, reason)
    return false
  }

  /** The page's events also report a failure. A load that was stopped or had no content leaves the old page. */
  load(tab: Tab, url: string, options?: LoadOptions): void {
    const load = tab.page.loadURL(url, options)
    tab.load = load
    load.catch(() => {
      if (tab.load !== load || !this.tabs.includes(tab)) return
      takeAddressBack(tab)
      this.emitState()
      this.saveSession()
    })
  }

  /** When the page arrives, the person may long be writing elsewhere in the window. */
  async offerKeyboard(tab: Tab): Promise<void> {
    const { webContents } = this.options.getWindow()
    const isWriting = await webContents.executeJavaScript(IS_WRITING).catch(() => true)
    if (!isWriting && tab.isAttached) tab.page.focus()
  }

  getState(): BrowserSurfaceState {
    return {
      tabs: this.tabs.map(describeTab),
      activeTabId: this.active?.id ?? null,
      ...this.shown,
      canOpenTab: !this.isFull,
      canReopenTab: this.closedTabs.length > 0,
      downloads: this.downloads.map(download => ({ ...download })),
    }
  }

  /** Focuses the visible page, or the window's own. */
  focus(): void {
    const shown = this.active?.isAttached ? this.active.page : this.options.getWindow().webContents
    shown.focus()
  }

  /** Called after every visible change: updates the views, then the listeners. */
  emitState(): void {
    this.#attachActiveView()
    const state = this.getState()
    for (const listener of this.listeners) {
      try {
        listener(state)
      } catch {
        // A window that can't be reached is closing, and the other listeners still need the state.
      }
    }
  }

  /** Not while the window closes: the tabs that this closes must come back. */
  saveSession(): void {
    if (!this.isDestroyed) this.options.onSessionChange?.(serializeSession(this.tabs, this.active))
  }

  /** In the pixels of the window's own page. */
  setBounds(rectangle: Rectangle): void {
    const { x, y, width, height } = rectangle ?? {}
    if (![x, y, width, height].every(Number.isFinite)) return
    this.#bounds = { x, y, width: Math.max(0, width), height: Math.max(0, height) }
    if (this.active?.isAttached) this.applyBoundsToTab(this.active)
  }

  applyBoundsToTab({ view }: Tab): void {
    if (!this.#bounds) return
    const { x, y, width, height } = this.#bounds
    const zoom = this.options.getWindow().webContents.getZoomFactor()
    const scaled = (length: number) => Math.round(length * zoom)
    view.setBounds({ x: scaled(x), y: scaled(y), width: scaled(width), height: scaled(height) })
  }

  #attachActiveView(): void {
    const window = this.options.getWindow()
    if (window.isDestroyed()) return
    const wanted = this.shown.visible && this.active && hasPage(this.active) ? this.active : undefined
    // Adds the new view first, so that nothing shows between two pages.
    if (wanted && !wanted.isAttached) {
      this.applyBoundsToTab(wanted)
      window.contentView.addChildView(wanted.view)
    }
    for (const tab of this.tabs) {
      if (tab.isAttached && tab !== wanted) window.contentView.removeChildView(tab.view)
      tab.isAttached = tab === wanted
    }
  }
}
