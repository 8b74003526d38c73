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
  /** The tab's state as the window gets it. */
  readonly shown: Omit<BrowserTab, 'id'>
  isAttached: boolean
  /** The tab was opened for an address, and no page has arrived yet. */
  isAwaited: boolean
  /** The view holds no web page but a document that the tab's opener, or a window opened by it, can write into. */
  isBlank: boolean
  /** The latest load. */
  load?: Promise<void>
  /** The next page to arrive gets the keyboard. */
  focusOnCommit: boolean
}

/** Ids are unique across all windows. */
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

/** Without a page, the pane draws the area itself: its start screen, or a way to recover. */
export const hasPage = ({ isBlank, shown: { url, crashed, loadError } }: Tab): boolean =>
  !isBlank && url !== DEFAULT_URL && !crashed && loadError === null

/** For a tab that didn't reach its address and still shows the old page. Else it would try again at every start. */
export function takeAddressBack({ page, shown }: Tab): void {
  const url = page.getURL()
  if (!url.startsWith('chrome-error:')) shown.url = webAddressOf(url) ?? DEFAULT_URL
}
