/** Where a page's main frame goes and how far it has come. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { EnginePage } from './browser/engineWindows'
import { evaluate } from './evaluate'
import { certificateFailure, type LoadFailure, loadFailure } from './loadFailure'
import { type RequestRules, watchRequests } from './requests'

export interface NavigationObserver extends Omit<RequestRules, 'failed' | 'firstRequest'> {
  started(): void
  /** The main frame sets out for another document. */
  leaving(url: string): void
  movedWithin(url: string): void
  /** The document is gone. Told at once, before the next one can say anything. */
  replaced(): void
  arrived(url: string): void
  parsed(): void
  loaded(): void
  failed(failure: LoadFailure, url: string): void
  stopped(): void
  painted(): void
}

export interface LoadOptions {
  /** Another site has sent a new page there: no cookies go along that are for the site's own links alone. */
  fromOtherSite?: boolean
}

export interface Navigation {
  /** Settles when the page has loaded, or fails when it can't be had. */
  go(url: string, options?: LoadOptions): Promise<void>
  reload(options: { ignoreCache: boolean }): Promise<unknown>
  /** Through the history: -1 is back. A step with nothing to go to changes nothing. */
  step(by: number): Promise<unknown>
  canStep(by: number): boolean
  /** For the frames of other sites, which load by themselves. */
  readonly rules: RequestRules
  /** The page's process is gone. */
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
  /** Its first address is the page's own doing. */
  let goesByItself = popUp !== undefined
  /** The browser's name for the document that is there. Empty for what a new window shows before its page. */
  let document = ''
  let address = ''
  let failure = loadFailure()
  let showsFailure = false
  /** The browser's own page about a failure is there. */
  let explain = () => {}
  /** Where the main process has sent the page. That needs nobody's leave. */
  let sentTo: string | undefined
  let history = { currentIndex: 0, length: 0 }
  /** What is told of a document waits for the history, so that a listener finds it current. */
  let told: Promise<unknown> = Promise.resolve()
  /** A refused navigation that is still under way would abort the next one. */
  let stopped: Promise<unknown> | undefined
  const tell = (news: () => void) => void told.then(news)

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
  // A page that has closed loads nothing.
  watchRequests(page, mainFrame, rules).catch(() => {})

  page.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    // These load nothing, so that no request of theirs can be held. The page has begun to leave when we say no.
    const loadsNothing = !/^https?:/.test(url)
    if (frameId === mainFrame && loadsNothing && !observer.mayGo(url, false)) stopped = stopLeaving()
  })
  page.on('Page.frameStartedLoading', ({ frameId }) => {
    // Where the page wants to go by itself, it starts when it may.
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
    told = told.then(async () => {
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
    // No answer tells it of a first address that led to no page.
    if (goesByItself && !document) settle(load => load.reject(loadError(loadFailure('Aborted'), load.url)))
    stop()
  })

  return {
    rules,
    async go(asked, { fromOtherSite = false } = {}) {
      const { firstRequest } = rules
      // Its opener may have sent it on by now, or wants to do so later.
      const url = firstRequest ? firstRequest.url + (firstRequest.urlFragment ?? '') : asked
      if (popUp && !document && !/^https?:/.test(url)) return
      settle(load => load.reject(loadError(loadFailure('Aborted'), load.url)))
      const loaded = new Promise<void>((resolve, reject) => {
        load = { url, resolve, reject }
      })
      // It may fail before the browser has answered below, when nobody holds the promise yet.
      loaded.catch(() => {})
      const own = load
      send(asked)
      // These ask no server, and so don't pass the rules above.
      if (!/^https?:/.test(url)) tell(() => observer.leaving(url))
      await stopped
      // Sent by the browser, it would lose its opener, and pass for what the person has typed.
      if (!document && (popUp || fromOtherSite)) {
        await evaluate(page, `location.replace(${JSON.stringify(url)})`)
        goesByItself = true
        return loaded
      }
      const { loaderId, errorText } = await page.send('Page.navigate', { url })
      // A move within the document loads nothing, and a download leaves the page as it is.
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

  /** The browser answers at once, perhaps before it has heard of the navigation. The page answers after it. */
  function stopLeaving(): Promise<unknown> {
    const heard = page.send('Page.stopLoading').then(() => page.send('Runtime.evaluate', { expression: '0' }))
    return Promise.race([heard.catch(() => {}), sleep(LONGEST_STOP_MS, undefined, { ref: false })])
  }

  function send(url: string) {
    sentTo = withoutFragment(url)
    failure = loadFailure()
  }

  /** The empty page that the window began with is nothing to go back to. */
  function readHistory({ reset = false } = {}) {
    const read = async () => {
      if (reset) await page.send('Page.resetNavigationHistory')
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      history = { currentIndex, length: entries.length }
    }
    told = told.then(async () => {
      // The browser refuses for the moment in which it swaps one document for the next.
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

/** As a request names it. */
const withoutFragment = (url: string): string => (URL.canParse(url) ? new URL(url).href : url).split('#')[0]!

const loadError = ([code, description]: LoadFailure, url: string) =>
  new Error(`${description} (${code}) loading '${url}'`)
