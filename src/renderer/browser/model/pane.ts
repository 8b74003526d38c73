/** What the person does in the open pane, and its state. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { restorableTabUrl } from '../../../lib/browser/address'
import type { BrowserBookmark, BrowserHistoryEntry, BrowserTab } from '../../../types'
import type { KnownPage } from './addresses'
import type { Banner } from './banner'
import type { Browser, BrowserState } from './browser'
import type { PdfTab } from './pdfTabs'
import { readSavedSites, type SavedSite, withImport, withVisit, writeSavedSites } from './savedSites'

const NOTE_MS = 2400
const HISTORY_LIMIT = 1000
const NO_BANNER: Banner = { kind: 'none' }

export interface PaneState {
  banner: Banner
  importNote: string
  bookmarks: BrowserBookmark[]
  history: BrowserHistoryEntry[]
  sites: SavedSite[]
  /** Shown in the address field instead of the tab's address. */
  typed?: { text: string; at?: number; isSent?: boolean }
  /** A requested tab that isn't there yet. The address field already belongs to it. */
  comingTab?: Promise<number | undefined>
  /** The find bar is open without a search so far, which the main process doesn't know. */
  isFinding: boolean
}

export type StripTab = BrowserTab | PdfTab
export const isPdf = (tab: StripTab | undefined): tab is PdfTab => typeof tab?.id === 'string'

export const stripOf = ({ surface, pdfs }: BrowserState): StripTab[] => [
  ...(surface?.tabs ?? []),
  ...pdfs.tabs,
]

export const shownTabOf = (state: BrowserState): StripTab | undefined =>
  stripOf(state).find(({ id }) => id === (state.pdfs.activeId ?? state.surface?.activeTabId))

/** Undefined while a PDF is shown. */
function webTabOf(state: BrowserState): BrowserTab | undefined {
  const tab = shownTabOf(state)
  return isPdf(tab) ? undefined : tab
}

export type Pane = ReturnType<typeof createPane>

export function createPane(bridge: Bridge, browser: Browser) {
  const state = createStore<PaneState>(() => ({
    banner: NO_BANNER,
    importNote: '',
    bookmarks: [],
    history: [],
    sites: readSavedSites(),
    isFinding: false,
  }))
  const webTab = () => webTabOf(browser.state.getState())
  let noteTimer: ReturnType<typeof setTimeout> | undefined

  /** A failure stays in the banner until something succeeds. */
  async function attempt<Answer extends { ok: boolean; reason?: string }>(
    request: Promise<Answer>,
    kind: Banner['kind'] = 'action',
  ): Promise<Answer | undefined> {
    const answer = await request.catch(() => undefined)
    state.setState({ banner: answer?.ok ? NO_BANNER : { kind, reason: answer?.reason } })
    return answer
  }

  const onWebTab = (request: (id: number) => Promise<{ ok: boolean }>) => () => {
    const tab = webTab()
    if (tab) void attempt(request(tab.id))
  }

  async function openTab(url = ''): Promise<number | undefined> {
    const id = (await attempt(bridge.browserOpenTab(url), 'open'))?.id
    if (id !== undefined) browser.selectPdf(null)
    return id
  }

  /** Reads the list first, as other windows write it too. */
  function changeSites(change: (sites: SavedSite[]) => SavedSite[]): void {
    const sites = change(readSavedSites())
    writeSavedSites(sites)
    state.setState({ sites })
  }

  return {
    state,
    browser,
    bridge,
    attempt,
    webTab,
    clearBanner: () => state.setState({ banner: NO_BANNER }),
    tellNoRoom: () => state.setState({ banner: { kind: 'open', reason: 'tab_cap' } }),

    /** Reads what other windows and engines have added. If this fails, there are only fewer suggestions. */
    refresh(): void {
      state.setState({ sites: readSavedSites() })
      bridge
        .browserBookmarksList()
        .then(({ bookmarks }) => bookmarks && state.setState({ bookmarks }), ignore)
      bridge
        .browserHistoryList(HISTORY_LIMIT)
        .then(({ entries = [] }) => state.setState({ history: entries }), ignore)
    },

    openTab,
    /** The person can type before the tab is there, which then gets the text. */
    async newTab(): Promise<void> {
      const comingTab = openTab()
      state.setState({ comingTab, typed: undefined })
      browser.focusField('address')
      await comingTab
      if (state.getState().comingTab === comingTab) state.setState({ comingTab: undefined })
    },
    reopenTab(): void {
      const { canReopenTab, canOpenTab } = browser.state.getState().surface ?? {}
      if (!canReopenTab) return
      browser.selectPdf(null)
      const reason = canOpenTab ? undefined : 'tab_cap'
      void attempt(
        bridge.browserReopenTab().then(({ ok }) => ({ ok, reason })),
        'open',
      )
    },
    select(tab: StripTab): void {
      browser.selectPdf(isPdf(tab) ? tab.id : null)
      if (!isPdf(tab)) void attempt(bridge.browserActivateTab(tab.id))
    },
    close: (tab: StripTab) =>
      isPdf(tab) ? browser.closePdf(tab.id) : void attempt(bridge.browserCloseTab(tab.id)),

    type: (text: string) => state.setState({ typed: { text, at: Date.now() } }),
    forgetTyped: () => state.setState({ typed: undefined }),
    /** Opens the text in the shown tab or a new one. False if it was refused; it then stays in the field. */
    async go(text: string): Promise<boolean> {
      state.setState({ typed: { text, isSent: true } })
      const id = await (state.getState().comingTab ?? webTab()?.id ?? openTab())
      const isGoing =
        id !== undefined && (await attempt(bridge.browserNavigate(id, text), 'nav'))?.ok === true
      // Text that was typed meanwhile stays.
      const { typed } = state.getState()
      if (!typed || typed.isSent) state.setState({ typed: isGoing ? undefined : { text } })
      return isGoing
    },
    back: onWebTab(bridge.browserBack),
    forward: onWebTab(bridge.browserForward),
    stop: onWebTab(bridge.browserStop),
    copyUrl: onWebTab(bridge.browserCopyUrl),
    reload: (ignoreCache = false) => onWebTab(id => bridge.browserReload(id, ignoreCache))(),
    zoom: (direction: 'in' | 'out' | 'reset') => onWebTab(id => bridge.browserZoom(id, direction))(),

    openFind(): void {
      if (!webTab()) return
      state.setState({ isFinding: true })
      browser.focusField('find')
    },
    find(text: string, way?: { forward: boolean; findNext: true }): void {
      // After the first search, the main process keeps the bar open and closes it.
      const handOver = () => text && state.setState({ isFinding: false })
      onWebTab(id => bridge.browserFind(id, text, way).finally(handOver))()
    },
    closeFind(): void {
      state.setState({ isFinding: false })
      void attempt(bridge.browserFindClose(undefined))
    },

    async setBookmarked({ url, title }: KnownPage, isBookmarked: boolean): Promise<void> {
      const answer = await attempt(
        isBookmarked ? bridge.browserBookmarksAdd(url, title) : bridge.browserBookmarksRemove(url),
      )
      if (answer?.bookmarks) state.setState({ bookmarks: answer.bookmarks })
    },
    noteVisit(page: KnownPage): void {
      if (restorableTabUrl(page.url)) changeSites(sites => withVisit(sites, page, Date.now()))
    },
    forgetSite: (url: string) => changeSites(sites => sites.filter(site => site.url !== url)),

    importPasswords: () => void attempt(bridge.browserImportChromePasswords()),
    signInPrivately: () => void attempt(bridge.browserPrivateSignIn()),

    async importChromeBookmarksIntoPane(): Promise<void> {
      const answer = await bridge.browserImportChromeBookmarks().catch(() => ({ ok: false, bookmarks: [] }))
      const { sites, note } = withImport(readSavedSites(), answer, Date.now())
      changeSites(() => sites)
      state.setState({ importNote: note })
      clearTimeout(noteTimer)
      noteTimer = setTimeout(() => state.setState({ importNote: '' }), NOTE_MS)
    },
  }
}

const ignore = () => {}
