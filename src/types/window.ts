import type { Bridge } from '../../bridge/page'

/** What a page knows of the computer, in the words of Node.js: `darwin`, `arm64`. */
export interface PageMachine {
  platform: string
  arch: string
  /** The person's home folder. */
  home?: string
}

declare global {
  interface Window {
    /** Missing in every page that isn't the application's own. */
    readonly tarquen?: Bridge
    readonly __NUVRO_MACHINE__?: PageMachine
    /** A benchmark is running: record timing marks. */
    readonly __NUVRO_BENCH__?: true
  }

  interface PageTransitionEvent {
    /** There when the application lets a page go, at a quit or with its window: a few seconds, for what can't be done at once. */
    waitUntil?(act: Promise<unknown>): void
  }
}
