import type {
  BrowserBookmark,
  BrowserHistoryEntry,
  BrowserLoginAsk,
  BrowserPermissionAsk,
  BrowserSurfaceState,
  MacBrowserJobsSnapshot,
  MacBrowserJobsState,
  Result,
} from '../../src/types'
import { bareEvent, bareRequest, event, request } from '../kinds'

interface Tab {
  id: number
}

type TabAnswer = Result<{ reason?: string }>

/** The browser inside the window, drawn by the main process over the area that the page reports. */
export const browser = {
  browserGetState: bareRequest<Result<{ state?: BrowserSurfaceState }>>(),
  onBrowserState: event<BrowserSurfaceState>(),
  browserSetBounds: request<{ x: number; y: number; width: number; height: number }, { ok: boolean }>(),
  browserSetVisible: request<
    { visible: boolean; restoreSession?: boolean; panelOpen?: boolean },
    { ok: boolean }
  >().args('visible', 'restoreSession', 'panelOpen'),
  /** An engine needs the browser to be visible. */
  onBrowserPanelOpen: bareEvent(),
  onPdfLinkOpened: bareEvent(),

  browserOpenTab: request<{ url: string }, Result<{ id?: number; reason?: string }>>().args('url'),
  browserCloseTab: request<Tab, TabAnswer>().args('id'),
  browserReopenTab: bareRequest<Result>(),
  browserMoveTab: request<Tab & { toIndex: number }, TabAnswer>().args('id', 'toIndex'),
  browserActivateTab: request<Tab, TabAnswer>().args('id'),
  browserNavigate: request<Tab & { url: string }, TabAnswer>().args('id', 'url'),
  browserBack: request<Tab, TabAnswer>().args('id'),
  browserForward: request<Tab, TabAnswer>().args('id'),
  browserReload: request<Tab & { ignoreCache?: boolean }, TabAnswer>().args('id', 'ignoreCache'),
  browserStop: request<Tab, TabAnswer>().args('id'),
  browserZoom: request<Tab & { direction: 'in' | 'out' | 'reset' }, TabAnswer>().args('id', 'direction'),
  browserFind: request<Tab & { text: string; forward?: boolean; findNext?: boolean }, TabAnswer>().from(
    (id: number, text: string, options?: { forward?: boolean; findNext?: boolean }) => ({
      id,
      text,
      forward: options?.forward,
      findNext: options?.findNext,
    }),
  ),
  browserFindClose: request<Partial<Tab>, Result>().args('id'),
  browserCopyUrl: request<Partial<Tab>, Result>().args('id'),
  browserSetMuted: request<Tab & { muted: boolean }, TabAnswer>().args('id', 'muted'),

  browserOpenDownload: request<{ id: number }, TabAnswer>().args('id'),
  browserRevealDownload: request<{ id: number }, TabAnswer>().args('id'),

  // Questions of a site to the person.
  browserPermissionRespond: request<{ requestId: number; allow: boolean }, Result>().args(
    'requestId',
    'allow',
  ),
  onBrowserPermissionAsk: event<BrowserPermissionAsk>(),
  onBrowserPermissionClear: event<BrowserPermissionAsk>(),
  browserLoginRespond: request<{ requestId: number; done: boolean }, Result>().args('requestId', 'done'),
  onBrowserLoginAsk: event<BrowserLoginAsk>(),
  onBrowserLoginClear: event<BrowserLoginAsk>(),

  browserHistoryList: request<{ limit?: number }, Result<{ entries?: BrowserHistoryEntry[] }>>().args(
    'limit',
  ),
  browserBookmarksList: bareRequest<Result<{ bookmarks?: BrowserBookmark[] }>>(),
  browserBookmarksAdd: request<
    { url: string; title: string },
    Result<{ bookmarks?: BrowserBookmark[]; reason?: string }>
  >().args('url', 'title'),
  browserBookmarksRemove: request<{ url: string }, Result<{ bookmarks?: BrowserBookmark[] }>>().args('url'),
  browserImportChromeBookmarks:
    bareRequest<Result<{ bookmarks: { url: string; title: string; host: string }[]; reason?: string }>>(),
  browserImportChromePasswords: bareRequest<{ ok: boolean }>(),
  browserPrivateSignIn: bareRequest<{ ok: boolean }>(),

  /** Opens a project's whiteboard in a tab. */
  openHostedPindrell: request<
    { projectId: string },
    Result<{ id?: number; created?: boolean; url?: string; reason?: string }>
  >()
    .on('tarquen:browser-open-pindrell')
    .from(({ projectId }: { projectId: string }) => ({ projectId })),

  // Jobs on the web that the cloud gives to this computer.
  macBrowserJobsGet: bareRequest<MacBrowserJobsSnapshot>(),
  macBrowserJobsSet: request<{ enabled: boolean }, MacBrowserJobsSnapshot>().from((enabled: boolean) => ({
    enabled: enabled === true,
  })),
  macBrowserJobsStop: bareRequest<Result<{ stopped?: boolean }>>(),
  macBrowserJobsOpenSignIn: bareRequest<Result>().on('tarquen:mac-browser-jobs-open-signin'),
  onMacBrowserJobsState: event<MacBrowserJobsState>(),
}
