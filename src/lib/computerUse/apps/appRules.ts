/** The apps that no consent opens, and those that only a lasting one does. */
import type { App, AppName } from './app'

/**
 * How this application's windows appear to macOS: as the browser's that draws them, or as those of a launcher that the
 * browser made under our name.
 */
export interface OwnApp {
  pids: readonly number[]
  name: string
}

/** Bundle ids by name. Either one identifies the app, so that a preview edition is covered too. */
type KnownApps = Record<string, string>

const NEVER_APPS: KnownApps = {
  'Keychain Access': 'com.apple.keychainaccess',
  Passwords: 'com.apple.Passwords',
}

/** Every terminal is a shell. */
const ALWAYS_ONLY_APPS: KnownApps = {
  Terminal: 'com.apple.Terminal',
  iTerm: 'com.googlecode.iterm2',
  Warp: 'dev.warp.Warp-Stable',
  Ghostty: 'com.mitchellh.ghostty',
  Alacritty: 'org.alacritty',
  kitty: 'net.kovidgoyal.kitty',
  WezTerm: 'com.github.wez.wezterm',
}

const SYSTEM_SETTINGS: KnownApps = {
  'System Settings': 'com.apple.Settings',
  'System Preferences': 'com.apple.systempreferences',
}

const PRIVATE_SETTINGS_TITLE = new RegExp(
  [
    'privacy|security|accessibility|recording|full disk|input monitoring|automation|password|touch id',
    'users|login|accounts|apple account|apple id|icloud|filevault|profiles|device management',
    'developer tools|app management|location services|camera|microphone|contacts',
    'files (and|&) folders|bluetooth sharing|lock screen',
  ].join('|'),
  'i',
)

/** Why the app may not be driven now. System Settings may be opened: its pane is judged at every later use. */
export function blockedReason(
  app: App | null | undefined,
  { own, opening = false }: { own: OwnApp; opening?: boolean },
): string | null {
  if (!app) return null
  if (app.name === own.name || own.pids.some(pid => pid === app.pid))
    return 'Nuvro does not drive its own window'
  if (isAmong(NEVER_APPS, app)) return `${app.name} holds passwords, so Nuvro never uses it`
  if (opening || !isSystemSettings(app)) return null
  const title = app.windowTitle?.trim()
  if (!title) return 'System Settings is open on a pane Nuvro cannot read, so it stays hands off'
  return PRIVATE_SETTINGS_TITLE.test(title)
    ? `System Settings > ${title} is private, so Nuvro stays hands off`
    : null
}

export const needsAlwaysAllow = (app: AppName): boolean => isAmong(ALWAYS_ONLY_APPS, app)

const isSystemSettings = (app: AppName): boolean => isAmong(SYSTEM_SETTINGS, app)

const isAmong = (known: KnownApps, app: AppName): boolean =>
  Object.entries(known).some(
    ([name, bundleId]) => bundleId === app.bundleId || name.toLowerCase() === app.name.toLowerCase(),
  )
