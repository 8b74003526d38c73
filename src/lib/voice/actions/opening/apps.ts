/** The applications that can be opened by name, and the browser's own pages. */
import type { Desktop } from '../desktop'
import { quoted, tell } from '../mac/appleScript'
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

export async function openVoiceBrowserPage(
  { mac, openOrdinaryExternal }: Desktop,
  target: string,
): Promise<Done> {
  const url = rowOf(VOICE_DESKTOP_BROWSER_PAGE_URLS, target, 'Unsupported browser page.')
  const label = `browser ${target}`
  const script = tell(
    VOICE_DESKTOP_APP_TARGETS.browser,
    'activate',
    'if (count of windows) is 0 then make new window',
    `set URL of active tab of front window to ${quoted(url)}`,
  )
  await (mac.isMac ? mac.script(script) : openOrdinaryExternal(url))
  return { message: `Opened ${label}.`, url, label }
}
