/**
 * Opening apps, sites, folders, settings and addresses. The keys of these tables are those of the tables in the main
 * process. Each takes only a sentence that says nothing else: "open the notes about billing" is for the chat.
 */
import { isFileName } from '../../../base/text/fileName'
import { stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { type Heard, lookUp, parser } from '../grammar/parser'
import { severalSteps } from '../grammar/refusals'

const open = '^(open [up]|launch|show [me]|pull up|bring up|go to|switch to) [the|my]'
const project = '[QUAL] (project|workspace|repo|repository)'
const inBrowser = '[(in|on) (chrome|safari|(the|my) browser)]'

const apps = {
  browser: '[web] browser|[google] chrome',
  safari: 'safari',
  finder: 'finder',
  calendar: 'calendar',
  notes: '[apple] notes',
  messages: 'messages|imessage',
  mail: 'mail',
  slack: 'slack',
  zoom: 'zoom',
  terminal: 'terminal',
  system_settings: 'system (settings|preferences)|settings',
  cursor: 'cursor',
  visual_studio_code: 'vs~code|visual studio code',
  figma: 'figma',
  activity_monitor: 'activity monitor',
  preview: 'preview',
  textedit: 'text~edit',
  calculator: 'calculator',
  music: '[apple] music',
  photos: 'photos',
  voice_memos: 'voice memos?',
}

export const appNames = Object.values(apps).join('|')

const sites = {
  gmail: 'gmail',
  google_calendar: 'google calendar',
  google_drive: 'google drive',
  github: 'git~hub',
  notion: 'notion',
  youtube: 'you~tube',
  chatgpt: 'chat~gpt',
  x: 'x|twitter',
  google: 'google',
}

const onTheMacToo = 'downloads|settings'
const browserPages = {
  downloads: 'downloads',
  history: 'history',
  bookmarks: 'bookmarks',
  settings: 'settings',
}

const folders = {
  project,
  downloads: 'downloads',
  desktop: 'desktop folder',
  documents: 'documents',
  applications: 'applications',
  home: 'home (folder|directory)',
}

const settingsPanes = {
  microphone: 'microphone|mic',
  accessibility: 'accessibility',
  full_disk_access: 'full disk [access]',
  screen_recording: 'screen recording',
  camera: 'camera',
  input_monitoring: 'input monitoring',
  automation: 'automation',
  displays: 'displays?',
  sound: 'sound|audio',
  keyboard: 'keyboard',
  bluetooth: 'bluetooth',
  network: 'network',
  wifi: 'wi-fi|wi~fi',
  voice_control: 'voice control',
  siri: 'siri',
  spotlight: 'spotlight',
  control_center: 'control (center|centre)',
  notifications: 'notifications?',
  focus: 'focus',
  mouse: 'mouse',
  trackpad: 'trackpad',
  privacy_security: 'privacy [[and] security]|security',
  appearance: 'appearance',
  battery: 'battery',
  storage: 'storage',
  software_update: 'software updates?',
  login_items: 'log~in items',
  users_groups: 'users [[and] groups]',
  date_time: 'date [and] time',
  internet_accounts: 'internet accounts',
  printers_scanners: 'printers? [[and] scanners?]',
  sharing: 'sharing',
  wallpaper: 'wallpaper',
  lock_screen: 'lock screen',
  screen_time: 'screen time',
  time_machine: 'time machine',
}

/** The main process opens no longer address, and a cut one would lead elsewhere. */
const longestAddress = 8192
/** "127.0.0.1" is an address, and "2.0" isn't. */
const webAddress =
  /^(?:https?:\/\/|localhost(?::\d{2,5})?(?:\/|$)|(?:(?:[\p{L}\d-]+\.)+\p{L}[\p{L}\d-]+|\d+(?:\.\d+){3})(?:[/:?#]|$))/iu

export const projectApp = lookUp({
  cursor: apps.cursor,
  visual_studio_code: apps.visual_studio_code,
  terminal: apps.terminal,
})

export const openingParsers = [
  parser('open_system_setting', {
    needs: [open],
    fields: { target: opened(settingsPanes, '', '[privacy] (settings?|preferences|permissions?|access)') },
  }),
  parser('open_browser_page', {
    needs: [open],
    fields: { target: opened(browserPages, `(browser|chrome|browsing|{not ${onTheMacToo}})`, '[page]') },
  }),
  parser('open_project_app', {
    says: [`${open} ${project} [folder] (in|with) (cursor|${apps.visual_studio_code}|[the] terminal) DONE`],
    fields: { target: projectApp },
  }),
  parser('open_folder', { needs: [open], fields: { target: opened(folders, '', '[folder] [in finder]') } }),
  parser('open_site', { needs: [open], fields: { target: opened(sites, '', inBrowser) } }),
  // "My notes" may as well be a document of the project.
  parser('open_app', {
    needs: [open],
    refuses: ['my notes DONE'],
    fields: { target: opened(apps, '', '[app|application]') },
  }),
  parser('open_stripe_dashboard', { says: [`${open} stripe [dashboard] DONE`] }),
  parser('open_google_ads', { says: [`${open} google ads [dashboard] DONE`] }),
  parser('check_google_ads_integration', {
    needs: ['^(is|are|check|verify|do (i|we) have|WHATS)', 'google ads', 'connected|connection|integration'],
    refuses: severalSteps,
  }),
  parser('open_reminders', { says: [`${open} reminders [app] DONE`] }),
  parser('open_url', {
    says: [`^(open|show|pull up|go to|navigate to|load) <url> ${inBrowser} $.`],
    refuses: severalSteps,
    fields: { url: addressOf },
  }),
]

function opened(names: Record<string, string>, before: string, after: string) {
  const rows = Object.entries(names).map(([key, name]) => [key, `${open} ${before} (${name}) ${after} DONE`])
  return lookUp<string>(Object.fromEntries(rows))
}

function addressOf({ captured }: Heard): string | null {
  const address = trimQuotes(stripCourtesy(captured))
    .replace(/,? please$/i, '')
    .replace(/ dot /gi, '.')
    .replace(/ slash /gi, '/')
  if (address.length > longestAddress || address.includes(' ')) return null
  return webAddress.test(address) && !isFileName(address) ? address : null
}
