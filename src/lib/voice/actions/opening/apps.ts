/** The applications that can be opened by name, and the browser's own pages. */
import type { Desktop } from '../desktop'
import { type Done, rowOf } from '../outcome'

const VOICE_DESKTOP_APP_TARGETS = {
  browser: 'Google Chrome',
  safari: 'Safari',
  finder: 'Finder',
  calendar: 'Calendar',
  notes: 'Notes',
  messages: 'Messages',
  mail: 'Mail',
  slack: 'Slack',
  zoom: 'zoom.us',
  terminal: 'Terminal',
  system_settings: 'System Settings',
  cursor: 'Cursor',
  visual_studio_code: 'Visual Studio Code',
  figma: 'Figma',
  activity_monitor: 'Activity Monitor',
  preview: 'Preview',
  textedit: 'TextEdit',
  calculator: 'Calculator',
  music: 'Music',
  photos: 'Photos',
  voice_memos: 'Voice Memos',
}

const VOICE_DESKTOP_BROWSER_PAGE_URLS = {
  downloads: 'chrome://downloads/',
  history: 'chrome://history/',
  bookmarks: 'chrome://bookmarks/',
  settings: 'chrome://settings/',
}

export const openVoiceApp = (desktop: Desktop, target: string): Promise<Done> =>
  openMacApplication(desktop, rowOf(VOICE_DESKTOP_APP_TARGETS, target, 'Unsupported app target.'))

export async function openMacApplication({ mac }: Desktop, app: string): Promise<Done> {
  mac.require(`${app} desktop control requires macOS.`)
  await mac.runQuickProcess('open', ['-a', app], `Could not open ${app}.`)
  return { message: `Opened ${app}.`, app }
}

/** Two browsers may run under one name: the person's, and ours, whose page would be gone. */
const SHOW_IN_CHROME = `
function run([name, address, own]) {
  const running = Application('System Events').applicationProcesses.whose({ name }).unixId()
  const persons = running.find(pid => !own.split(',').includes(String(pid)))
  if (running.length > 0 && !persons) throw new Error('Open your own ' + name + ' first.')
  const browser = Application(persons || name)
  browser.activate()
  if (browser.windows.length === 0) browser.Window().make()
  browser.windows[0].activeTab.url = address
}`

export async function openVoiceBrowserPage(desktop: Desktop, target: string): Promise<Done> {
  const { mac, ownProcessIds, openOrdinaryExternal } = desktop
  const url = rowOf(VOICE_DESKTOP_BROWSER_PAGE_URLS, target, 'Unsupported browser page.')
  const label = `browser ${target}`
  const own = ownProcessIds().join()
  await (mac.isMac
    ? mac.javaScript(
        [SHOW_IN_CHROME],
        `Could not open ${label}.`,
        VOICE_DESKTOP_APP_TARGETS.browser,
        url,
        own,
      )
    : openOrdinaryExternal(url))
  return { message: `Opened ${label}.`, url, label }
}
