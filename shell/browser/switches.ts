/** The command line with which the browser is started. Each row says what for. */
import { existsSync } from 'node:fs'
import { APPLICATION_ORIGIN, SHELL_ORIGIN } from '../addresses'

interface Situation {
  platform: NodeJS.Platform
  /** On Linux the browser refuses its sandbox to the root user and would not start. */
  runsAsRoot: boolean
  /** Its windows are to host their views. */
  hosted?: boolean
}

const UNWANTED = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'IsolatedWebAppsWindowOpenPermissionServiceNotification',
  // Wakes each of its processes regularly, for reports that are never sent.
  'EnableHangWatcher',
  // With it the browser compiles a page's scripts anew each time, whatever it has kept of them.
  'BackgroundResourceFetch',
  // A window that hosts no views has an address bar behind the scenes, whose page of suggestions never rests.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
]
/** Started ahead for the next page, but of no use to a host or a view: they have storages of their own. */
const SPARE_PROCESS = 'SpareRendererForSitePerProcess'
const HOSTING = ['IsolatedWebApps', 'IsolatedWebAppDevMode', 'ControlledFrame']
/** On Linux the network's process has no sandbox, so nothing is won by it, and it costs a tenth of a start. */
const NO_NETWORK_PROCESS = 'NetworkServiceInProcess2'

/** How Linux shows a graphics card: any, one with its maker's own driver, and the one that Windows lends. */
const GRAPHICS_CARDS = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg']

export function browserSwitches({ platform, runsAsRoot, hosted }: Situation): string[] {
  return [
    // It shows the application and nothing of its own: no welcome, no questions, no extensions.
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // Without it a bar over each window warns of these very switches.
    '--test-type',
    '--disable-extensions',
    `--disable-features=${[...UNWANTED, ...(hosted ? [SPARE_PROCESS] : [])]}`,

    // It calls nobody by itself.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--disable-sync',
    '--no-pings',
    // Two services ask their servers all the same. There is nobody at this address.
    '--gaia-url=http://127.0.0.1:9',
    '--component-updater=url-source=http://127.0.0.1:9/',

    // Windows that host views. Sites in them are not told that a program drives the browser.
    `--enable-features=${[...HOSTING, ...(platform === 'linux' ? [NO_NETWORK_PROCESS] : [])]}`,
    '--disable-blink-features=AutomationControlled',
    // A page that comes back is loaded like any other, and judged like any other.
    '--disable-back-forward-cache',

    ...(platform === 'linux' ? ['--class=Nuvro'] : []),
    // It looks for Wayland only in a session that a login screen has begun.
    ...(platform === 'linux' && !process.env.DISPLAY && process.env.WAYLAND_DISPLAY
      ? ['--ozone-platform=wayland']
      : []),
    // Without a card it would start three processes in turn, each to find that out, before it shows anything.
    ...(platform === 'linux' && !GRAPHICS_CARDS.some(existsSync) ? ['--disable-gpu'] : []),
    ...(platform === 'linux' && runsAsRoot ? ['--no-sandbox'] : []),
  ]
}

/** Leads the application's addresses to the file server. They stay the same, and with them what the pages keep. */
export const ownAddresses = (port: number): string =>
  `--host-resolver-rules=${[SHELL_ORIGIN, APPLICATION_ORIGIN]
    .map(origin => `MAP ${new URL(origin).host} 127.0.0.1:${port}`)
    .join(', ')}`
