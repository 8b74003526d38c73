/** Where a page's main frame goes and how far it has come. */
import type { ProtocolSession } from './browser/protocolPipe'
import { type LoadFailure, loadFailure } from './loadFailure'
import { type RequestRules, watchRequests } from './requests'

export interface NavigationObserver extends Omit<RequestRules, 'failed'> {
  started(): void
  /** A new document is there, with nothing of it shown yet. */
  arrived(url: string): void
  parsed(): void
  loaded(): void
  failed(failure: LoadFailure, url: string): void
  stopped(): void
  painted(): void
}

export interface Navigation {
  /** Settles when the page has loaded, or fails when it can't be had. */
  go(url: string): Promise<void>
  reload(options: { ignoreCache: boolean }): void
  /** The page's process is gone. */
  broken(): void
}

interface Load {
  url: string
  resolve: () => void
  reject: (error: Error) => void
}

export function followNavigation(
  page: ProtocolSession,
  mainFrame: string,
  observer: NavigationObserver,
): Navigation {
  let load: Load | undefined
  let loading = false
  /** The browser's name for the document that is there. Empty for what a new window shows before its page. */
  let document = ''
  let address = ''
  let failure = loadFailure()
  let showsFailure = false

  const requests = watchRequests(page, mainFrame, {
    ...observer,
    mayGo(url, redirected) {
      const may = observer.mayGo(url, redirected)
      if (may) start()
      return may
    },
    failed(reason) {
      failure = loadFailure(reason)
    },
  })

  page.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    // These load nothing, so that no request of theirs can be held. The page has begun to leave when we say no.
    const loadsNothing = !/^(https?|file):/.test(url)
    if (frameId === mainFrame && loadsNothing && !observer.mayGo(url, false))
      void page.send('Page.stopLoading').catch(() => {})
  })
  page.on('Page.frameStartedLoading', ({ frameId }) => {
    // Where the page wants to go by itself, it starts when it may.
    if (frameId === mainFrame && requests.sending()) start()
  })
  page.on('Page.frameNavigated', ({ frame: { id, loaderId, url, urlFragment = '', unreachableUrl } }) => {
    if (id !== mainFrame) return
    requests.arrived()
    // The empty page that the window began with is nothing to go back to.
    if (!document) void page.send('Page.resetNavigationHistory').catch(() => {})
    document = loaderId
    address = unreachableUrl ?? url + urlFragment
    showsFailure = unreachableUrl !== undefined
    if (!showsFailure) return observer.arrived(address)
    settle(load => load.reject(loadError(failure, address)))
    observer.failed(failure, address)
  })
  page.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || loaderId !== document) return
    if (name === 'firstPaint') observer.painted()
    if (showsFailure) return
    if (name === 'DOMContentLoaded') observer.parsed()
    if (name !== 'load') return
    settle(load => load.resolve())
    observer.loaded()
  })
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === mainFrame) stop()
  })

  return {
    async go(url) {
      settle(load => load.reject(loadError(loadFailure('Aborted'), load.url)))
      const loaded = new Promise<void>((resolve, reject) => {
        load = { url, resolve, reject }
      })
      const own = load
      requests.sent(url)
      const { loaderId, errorText } = await page.send('Page.navigate', { url })
      // A move within the document loads nothing, and a download leaves the page as it is.
      if (load === own && !loaderId) settle(load => load.resolve())
      if (load === own && errorText === 'net::ERR_ABORTED')
        settle(load => load.reject(loadError(loadFailure('Aborted'), url)))
      return loaded
    },
    reload({ ignoreCache }) {
      requests.sent(address)
      void page.send('Page.reload', { ignoreCache }).catch(() => {})
    },
    broken() {
      stop()
      document = ''
    },
  }

  function settle(how: (load: Load) => void) {
    const settled = load
    load = undefined
    if (settled) how(settled)
  }

  function start() {
    if (loading) return
    loading = true
    observer.started()
  }

  function stop() {
    if (!loading) return
    loading = false
    observer.stopped()
  }
}

const loadError = ([code, description]: LoadFailure, url: string) =>
  new Error(`${description} (${code}) loading '${url}'`)
