import type { Bridge } from '../../bridge/page'

declare global {
  interface Window {
    /** Missing in every page that isn't the application's own. */
    readonly tarquen?: Bridge
    /** A benchmark is running: record timing marks. */
    readonly __NUVRO_BENCH__?: true
  }
}
