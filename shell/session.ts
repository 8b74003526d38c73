/** A browsing storage (cookies, cache, the pages' own data), and the rules for what its pages load and may do. */
import { EventEmitter } from 'node:events'
import type { ProtocolSession } from './browser/protocolPipe'
import type { DownloadItem } from './downloads'
import type { ShellEvent } from './events'
import type { PermissionCheckHandler, PermissionRequestHandler } from './permissions'
import type { WebContents } from './webContents'

export type ResponseHeaders = Record<string, string[]>

export interface OnBeforeRequestDetails {
  webContentsId: number
  url: string
  method: string
  resourceType: 'mainFrame' | 'subFrame' | 'other'
}

export interface RequestVerdict {
  cancel?: boolean
  redirectURL?: string
}

export type OnBeforeRequestListener = (
  details: OnBeforeRequestDetails,
  callback: (verdict: RequestVerdict) => void,
) => void

export interface OnHeadersReceivedDetails {
  webContentsId: number
  url: string
  statusCode: number
  responseHeaders: ResponseHeaders
}

/**
 * Called with the response to every document, before the page gets it. If `callback` gets no headers, they stay as they
 * are.
 */
export type OnHeadersReceivedListener = (
  details: OnHeadersReceivedDetails,
  callback: (response: { responseHeaders?: ResponseHeaders }) => void,
) => void

export interface SessionRules {
  beforeRequest?: OnBeforeRequestListener | null
  headersReceived?: OnHeadersReceivedListener | null
  permissionRequest?: PermissionRequestHandler | null
  permissionCheck?: PermissionCheckHandler | null
}

interface SessionEvents {
  /**
   * If a listener prevents this, the download is cancelled. If it sets no path, the file is saved in the downloads
   * folder.
   */
  'will-download': [event: ShellEvent, item: DownloadItem, webContents: WebContents]
}

export class Session extends EventEmitter<SessionEvents> {
  /** Only the shell itself uses this. */
  readonly rules: SessionRules = {}
  readonly #pages = new Set<ProtocolSession>()
  #cacheIsStale = false

  constructor(
    readonly partition: string,
    readonly usesCache: boolean,
  ) {
    super()
  }

  readonly webRequest = {
    /** Called for every request except those of web sockets, in pages that open from now on. */
    onBeforeRequest: (listener: OnBeforeRequestListener | null): void => {
      this.rules.beforeRequest = listener
    },
    onHeadersReceived: (listener: OnHeadersReceivedListener | null): void => {
      this.rules.headersReceived = listener
    },
  }

  /** The handler is called when a page in a hosted window needs a permission. */
  setPermissionRequestHandler(handler: PermissionRequestHandler | null): void {
    this.rules.permissionRequest = handler
  }

  /**
   * The handler is called as soon as a document is there: for the application's own pages, and for all pages of plain
   * windows.
   */
  setPermissionCheckHandler(handler: PermissionCheckHandler | null): void {
    this.rules.permissionCheck = handler
  }

  /**
   * The cache can be cleared only through a page. If there is none, it is cleared before the next page loads anything.
   */
  async clearCache(): Promise<void> {
    const [page] = this.#pages
    this.#cacheIsStale = !page
    await page?.send('Network.clearBrowserCache')
  }

  /** The browser stores compiled scripts in its cache, and clears both together. */
  clearCodeCaches(): Promise<void> {
    return this.clearCache()
  }

  // Only the shell itself uses the methods below.

  judge(details: OnBeforeRequestDetails): Promise<RequestVerdict> {
    const { beforeRequest } = this.rules
    return new Promise(resolve => (beforeRequest ? beforeRequest(details, resolve) : resolve({})))
  }

  /** Returns the headers that the page gets with a document. */
  headersFor(details: OnHeadersReceivedDetails): Promise<ResponseHeaders> {
    return new Promise(resolve => {
      const { headersReceived } = this.rules
      if (!headersReceived) return resolve(details.responseHeaders)
      headersReceived(details, ({ responseHeaders = details.responseHeaders }) => resolve(responseHeaders))
    })
  }

  /** Prepares a page before it loads anything. */
  async admit(page: ProtocolSession, closed: Promise<void>): Promise<void> {
    this.#pages.add(page)
    void closed.then(() => this.#pages.delete(page))
    if (this.#cacheIsStale) await this.clearCache()
    if (this.usesCache) return
    // The browser turns the cache off only for a page whose requests it reports.
    await Promise.all([
      page.send('Network.enable', { maxTotalBufferSize: 0 }),
      page.send('Network.setCacheDisabled', { cacheDisabled: true }),
    ])
  }
}

const sessions = new Map<string, Session>()

/**
 * Returns the session of a partition. If its name begins with "persist:", the data stays when the application ends;
 * otherwise it is only in memory. The first call decides whether it has a cache.
 */
function fromPartition(partition: string, { cache = true } = {}): Session {
  if (!sessions.has(partition)) sessions.set(partition, new Session(partition, cache))
  return sessions.get(partition)!
}

export const session = { defaultSession: fromPartition(''), fromPartition }
