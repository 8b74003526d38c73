import type { WebContents, WebContentsView } from '../../../../shell'
import type { BrowserTab } from '../../../types'
import { DEFAULT_URL, webAddressOf } from '../address'
import { MAX_URL_LEN } from '../limits'
import type { BoardScope } from './options'
import type { OpenTabOptions } from './tabStrip'

export interface Tab {
  readonly id: number
  readonly view: WebContentsView
  readonly page: WebContents
  readonly board?: BoardScope
  /** What the window is told of it. */
  readonly shown: Omit<BrowserTab, 'id'>
  isAttached: boolean
  /** It was opened for an address, and no page has come from there yet. */
  isAwaited: boolean
  /** The document in the view is no web page's: one that opened this tab, or was opened by it, can write into it. */
  isBlank: boolean
  /** The latest that was asked for. */
  load?: Promise<void>
  /** The keyboard goes to the page when the next one has arrived. */
  focusOnCommit: boolean
}

/** One id names one tab across all windows. */
let lastId = 0

export const newTab = (
  view: WebContentsView,
  url: string,
  { pindrell, popUp }: Pick<OpenTabOptions, 'pindrell' | 'popUp'> = {},
): Tab => ({
  id: ++lastId,
  view,
  page: view.webContents,
  board: pindrell,
  isAttached: false,
  isAwaited: url !== DEFAULT_URL,
  isBlank: popUp !== undefined,
  focusOnCommit: false,
  shown: {
    url: url.slice(0, MAX_URL_LEN),
    title: '',
    canGoBack: false,
    canGoForward: false,
    loading: url !== DEFAULT_URL,
    crashed: false,
    unresponsive: false,
    loadError: null,
    zoomFactor: 1,
    findText: '',
    findResult: null,
    audible: false,
    muted: false,
  },
})

export function describeTab({ id, board, shown: { failedWebUrl, ...shown } }: Tab): BrowserTab {
  return {
    id,
    ...shown,
    ...(shown.loadError !== null && failedWebUrl && { failedWebUrl }),
    ...(board && {
      pindrellProjectId: board.projectId,
      pindrellBusinessId: board.computer.business_id,
      pindrellWorkspaceId: board.computer.workspace_id,
    }),
  }
}

/** Otherwise the pane draws the area itself: its start screen, or a way to recover. */
export const hasPage = ({ isBlank, shown: { url, crashed, loadError } }: Tab): boolean =>
  !isBlank && url !== DEFAULT_URL && !crashed && loadError === null

/**
 * For a tab that was sent somewhere and didn't arrive: it still shows what it did. With the other address it would go
 * there again at every start.
 */
export function takeAddressBack({ page, shown }: Tab): void {
  const url = page.getURL()
  if (!url.startsWith('chrome-error:')) shown.url = webAddressOf(url) ?? DEFAULT_URL
}
