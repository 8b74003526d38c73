/** The command line with which the browser is started. A comment tells what each switch is for. */
import { existsSync } from 'node:fs'
import { APPLICATION_ORIGIN, SHELL_ORIGIN } from '../addresses'

interface Situation {
  platform: NodeJS.Platform
  /** On Linux the browser refuses its sandbox to the root user and would not start. */
  runsAsRoot: boolean
  /** True if its windows are to host their views. */
  hosted?: boolean
}

const UNWANTED = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'IsolatedWebAppsWindowOpenPermissionServiceNotification',
  // It wakes each of the browser's processes regularly, for reports that are never sent.
  'EnableHangWatcher',
  // With it, the browser compiles a page's scripts anew each time, even if it has them compiled in its cache.
  'BackgroundResourceFetch',
  // A window that hosts no views has a hidden address bar, whose page of suggestions never rests.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // A thread that the network gets inside the main process. The browser doesn't wait for it when it quits: on a busy
  // computer, it forgets who has just signed in to a site.
  'NetworkServiceDedicatedThread',
]
/**
 * A process that the browser starts ahead for the next page. Hosts and views can't use it: they have storages of their
 * own.
 */
const SPARE_PROCESS = 'SpareRendererForSitePerProcess'
const HOSTING = ['IsolatedWebApps', 'IsolatedWebAppDevMode', 'ControlledFrame']
/**
 * Runs the network inside the browser's main process. On Linux a process of its own has no sandbox, so it gains
 * nothing, and it costs a tenth of a start.
 */
const NO_NETWORK_PROCESS = 'NetworkServiceInProcess2'

/**
 * Files that exist on Linux if there is a graphics card: any card, one with its maker's own driver, or the one that
 * Windows lends.
 */
const GRAPHICS_CARDS = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg']

export function browserSwitches({ platform, runsAsRoot, hosted }: Situation): string[] {
  return [
    // The browser shows only the application: no welcome, no questions, no extensions.
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // Without this, a bar over each window warns of these very switches.
    '--test-type',
    '--disable-extensions',
    `--disable-features=${[...UNWANTED, ...(hosted ? [SPARE_PROCESS] : [])]}`,

    // The browser contacts no server by itself.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--disable-sync',
    '--no-pings',
    // Two of the browser's services contact their servers all the same. They get an address where nobody answers.
    '--gaia-url=http://127.0.0.1:9',
    '--component-updater=url-source=http://127.0.0.1:9/',

    // These let windows host views, and keep sites from seeing that a program controls the browser.
    `--enable-features=${[...HOSTING, ...(platform === 'linux' ? [NO_NETWORK_PROCESS] : [])]}`,
    '--disable-blink-features=AutomationControlled',
    // Going back loads a page anew, so that the same rules are applied to it as to any other.
    '--disable-back-forward-cache',

    ...(platform === 'linux' ? ['--class=Nuvro'] : []),
    // By itself, the browser looks for Wayland only in a session that a login screen has begun.
    ...(platform === 'linux' && !process.env.DISPLAY && process.env.WAYLAND_DISPLAY
      ? ['--ozone-platform=wayland']
      : []),
    // Without a graphics card, the browser would start three processes in turn that each find that out, before it shows
    // anything.
    ...(platform === 'linux' && !GRAPHICS_CARDS.some(existsSync) ? ['--disable-gpu'] : []),
    ...(platform === 'linux' && runsAsRoot ? ['--no-sandbox'] : []),
  ]
}

/**
 * Leads the application's addresses to the file server. The addresses stay the same if the port changes, and so the
 * pages keep their storage.
 */
export const ownAddresses = (port: number): string =>
  `--host-resolver-rules=${[SHELL_ORIGIN, APPLICATION_ORIGIN]
    .map(origin => `MAP ${new URL(origin).host} 127.0.0.1:${port}`)
    .join(', ')}`
