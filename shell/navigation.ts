/** Follows where a page's main frame goes and how far it has loaded. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { EnginePage } from './browser/engineWindows'
import { evaluate } from './evaluate'
import { certificateFailure, type LoadFailure, loadFailure } from './loadFailure'
import { type RequestRules, watchRequests } from './requests'

export interface NavigationObserver extends Omit<RequestRules, 'failed' | 'firstRequest'> {
  started(): void
  /** The main frame begins to load another document. */
  leaving(url: string): void
  movedWithin(url: string): void
  /** The document has been replaced. This is reported at once, before the new document can send anything. */
  replaced(): void
  arrived(url: string): void
  parsed(): void
  loaded(): void
  failed(failure: LoadFailure, url: string): void
  stopped(): void
  painted(): void
}

export interface LoadOptions {
  /** True if another site opened this page: then cookies are left out that are only for the site's own links. */
  fromOtherSite?: boolean
}

export interface Navigation {
  /** Settles when the page has loaded, or fails if it can't be loaded. */
  go(url: string, options?: LoadOptions): Promise<void>
  reload(options: { ignoreCache: boolean }): Promise<unknown>
  /** Moves through the history: -1 is back. Does nothing if there is no page to go to. */
  step(by: number): Promise<unknown>
  canStep(by: number): boolean
  /** The same rules, for frames of other sites, whose requests are watched separately. */
  readonly rules: RequestRules
  /** To be called when the page's process has ended. */
  broken(): void
}

interface Load {
  url: string
  resolve: () => void
  reject: (error: Error) => void
}

const LONGEST_PAUSE_MS = 256
const LONGEST_STOP_MS = 2000
const LONGEST_EXPLANATION_MS = 5000

export function followNavigation(
  { page, targetId: mainFrame, popUp, reload }: EnginePage,
  observer: NavigationObserver,
): Navigation {
  let load: Load | undefined
  let loading = false
  /** True if the page itself loads its first address, without a command from the browser. */
  let goesByItself = popUp !== undefined
  /** The browser's id for the current document. Empty while a new window shows its first, empty page. */
  let document = ''
  let address = ''
  let failure = loadFailure()
  let showsFailure = false
  /** Called when the browser's own error page has loaded. */
  let explain = () => {}
  /** The address to which the main process has sent the page. It needs no permission. */
  let sentTo: string | undefined
  let history = { currentIndex: 0, length: 0 }
  /** Reports about a document wait until the history has been read, so that listeners find it up to date. */
  let reported: Promise<unknown> = Promise.resolve()
  /** Settles when a refused navigation has ended. Until then, it would abort the next one. */
  let stopped: Promise<unknown> | undefined
  const tell = (news: () => void) => void reported.then(news)

  const rules: RequestRules = {
    ...observer,
    mayGo(url, redirected) {
      const may = (!redirected && url === sentTo) || observer.mayGo(url, redirected)
      if (may) start()
      if (may && !redirected) tell(() => observer.leaving(url))
      return may
    },
    get firstRequest() {
      return document ? undefined : popUp?.request
    },
    failed(reason) {
      failure = loadFailure(reason)
    },
  }
  // If this fails, the page has closed and loads nothing.
  watchRequests(page, mainFrame, rules).catch(() => {})

  page.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    // Such addresses cause no request that could be held back. When we refuse one, the page has already begun to leave.
    const loadsNothing = !/^https?:/.test(url)
    if (frameId === mainFrame && loadsNothing && !observer.mayGo(url, false)) stopped = stopLeaving()
  })
  page.on('Page.frameStartedLoading', ({ frameId }) => {
    // If the page itself wants to go somewhere, loading starts only once `mayGo` has allowed it.
    if (frameId === mainFrame && sentTo !== undefined) start()
  })
  page.on('Page.frameNavigated', ({ frame: { id, loaderId, url, urlFragment = '', unreachableUrl } }) => {
    if (id !== mainFrame) return
    explain()
    sentTo = undefined
    readHistory({ reset: !document })
    document = loaderId
    address = unreachableUrl ?? url + urlFragment
    showsFailure = unreachableUrl !== undefined
    observer.replaced()
    const shown = address
    if (!showsFailure) return tell(() => observer.arrived(shown))
    const [ended, known] = [load, failure]
    load = undefined
    const explained = new Promise<void>(resolve => {
      explain = resolve
    })
    reported = reported.then(async () => {
      const isKnown = known[0] !== loadFailure()[0]
      if (!isKnown) await Promise.race([explained, sleep(LONGEST_EXPLANATION_MS, undefined, { ref: false })])
      const reason = (!isKnown && (await certificateFailure(page))) || known
      ended?.reject(loadError(reason, shown))
      observer.failed(reason, shown)
    })
  })
  page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId !== mainFrame) return
    if (sentTo === withoutFragment(url)) sentTo = undefined
    address = url
    readHistory()
    tell(() => observer.movedWithin(url))
  })
  page.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || loaderId !== document) return
    if (name === 'firstPaint') tell(observer.painted)
    if (showsFailure && name === 'load') explain()
    if (showsFailure) return
    if (name === 'DOMContentLoaded') tell(observer.parsed)
    if (name !== 'load') return
    settle(load => tell(load.resolve))
    tell(observer.loaded)
  })
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== mainFrame) return
    // If a page's first address led to no document, nothing else reports that the load has ended.
    if (goesByItself && !document) settle(load => load.reject(loadError(loadFailure('Aborted'), load.url)))
    stop()
  })

  return {
    rules,
    async go(asked, { fromOtherSite = false } = {}) {
      const { firstRequest } = rules
      // A pop-up's opener may have sent it elsewhere by now, or may want to do so later.
      const url = firstRequest ? firstRequest.url + (firstRequest.urlFragment ?? '') : asked
      if (popUp && !document && !/^https?:/.test(url)) return
      settle(load => load.reject(loadError(loadFailure('Aborted'), load.url)))
      const loaded = new Promise<void>((resolve, reject) => {
        load = { url, resolve, reject }
      })
      // The load may fail before the browser has answered below, when nobody handles the promise yet.
      loaded.catch(() => {})
      const own = load
      send(asked)
      // Other addresses cause no request, so the rules above don't report them.
      if (!/^https?:/.test(url)) tell(() => observer.leaving(url))
      await stopped
      // The page loads the address by itself. If the browser did it, the page would lose its opener, and the address
      // would count as typed by the person.
      if (!document && (popUp || fromOtherSite)) {
        await evaluate(page, `location.replace(${JSON.stringify(url)})`)
        goesByItself = true
        return loaded
      }
      const { loaderId, errorText } = await page.send('Page.navigate', { url })
      // Without a `loaderId`, nothing is loaded: it is a move within the document, or a download, which leaves the page
      // as it is.
      if (load === own && !loaderId) settle(load => tell(load.resolve))
      if (load === own && errorText === 'net::ERR_ABORTED')
        settle(load => load.reject(loadError(loadFailure('Aborted'), url)))
      return loaded
    },
    reload({ ignoreCache }) {
      send(address)
      return reload(ignoreCache)
    },
    async step(by) {
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      const entry = entries[currentIndex + by]
      if (!entry) return
      sentTo = withoutFragment(entry.url)
      await page.send('Page.navigateToHistoryEntry', { entryId: entry.id })
    },
    canStep: by => history.currentIndex + by >= 0 && history.currentIndex + by < history.length,
    broken() {
      stop()
    },
  }

  /**
   * Stops a refused navigation. The browser answers at once, perhaps before it knows of the navigation, so we also wait
   * for an answer of the page, which comes later.
   */
  function stopLeaving(): Promise<unknown> {
    const heard = page.send('Page.stopLoading').then(() => page.send('Runtime.evaluate', { expression: '0' }))
    return Promise.race([heard.catch(() => {}), sleep(LONGEST_STOP_MS, undefined, { ref: false })])
  }

  function send(url: string) {
    sentTo = withoutFragment(url)
    failure = loadFailure()
  }

  /**
   * Reads the page's history. `reset` removes the empty page with which the window began, because nobody should go back
   * to it.
   */
  function readHistory({ reset = false } = {}) {
    const read = async () => {
      if (reset) await page.send('Page.resetNavigationHistory')
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      history = { currentIndex, length: entries.length }
    }
    reported = reported.then(async () => {
      // The browser refuses this for a moment while it replaces one document with the next.
      for (let pause = 1; pause <= LONGEST_PAUSE_MS; pause *= 2)
        if (
          await read().then(
            () => true,
            () => sleep(pause, false),
          )
        )
          return
    })
  }

  function settle(how: (load: Load) => void) {
    const settled = load
    load = undefined
    if (settled) how(settled)
  }

  function start() {
    if (loading) return
    loading = true
    tell(observer.started)
  }

  function stop() {
    if (!loading) return
    loading = false
    tell(observer.stopped)
  }
}

/** Returns an address in the form that requests have. */
const withoutFragment = (url: string): string => (URL.canParse(url) ? new URL(url).href : url).split('#')[0]!

const loadError = ([code, description]: LoadFailure, url: string) =>
  new Error(`${description} (${code}) loading '${url}'`)
