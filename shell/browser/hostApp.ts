/**
 * The isolated web app whose page hosts the views of a window. The browser installs it in its developer mode, once for
 * a profile, and from then on reads its files from the shell's address. Its manifest is read only that once.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { SHELL_ORIGIN } from '../addresses'
import type { ProtocolSession } from './protocolPipe'

/** The host app's address. In the developer mode, any name of this form works. */
export const HOST_ORIGIN = `isolated-app://${'a'.repeat(55)}c`
export const HOST_APP = `${HOST_ORIGIN}/`
/** The browser's own id for the app: the address, hashed twice and written in the letters a to p. */
export const APP_ID = 'bafecmphjegogdpmfbedckkfffmjcaam'
export const MANIFEST_PATH = '/.well-known/manifest.webmanifest'

/**
 * The browser puts the app's name before every title that doesn't begin with it. On Linux, where the window's class
 * names the application, the name is therefore a character that can't be seen.
 */
const NAME = process.platform === 'linux' ? '\u2060' : 'Nuvro'

export const hostTitle = (title: string): string =>
  process.platform === 'linux' ? NAME + title : title.replace(` - ${NAME}`, '')

/** The features that the host may use. A view can be granted only what its host has. */
const FEATURES = [
  'autoplay',
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'encrypted-media',
  'fullscreen',
  'geolocation',
  'microphone',
  'picture-in-picture',
  'publickey-credentials-create',
  'publickey-credentials-get',
  'screen-wake-lock',
  'sync-xhr',
]
const PERMISSIONS = [
  'camera',
  'clipboard-read',
  'clipboard-write',
  'geolocation',
  'microphone',
  'pointer-lock',
]

export const hostManifest = {
  id: '/',
  name: NAME,
  version: '1.0.0',
  start_url: '/',
  scope: '/',
  display: 'standalone',
  icons: [{ src: '/icon.png', sizes: '256x256', type: 'image/png' }],
  permissions_policy: {
    'controlled-frame': ['self'],
    'cross-origin-isolated': ['self'],
    ...Object.fromEntries(FEATURES.map(feature => [feature, ['*']])),
  },
}

/**
 * Whether the host app is installed, as far as that can be seen before the browser runs: the profile holds an installed
 * app's icons.
 */
export const seemsInstalled = (profileFolder: string): boolean => existsSync(iconsFolder(profileFolder))

export const iconsFolder = (profileFolder: string): string =>
  join(profileFolder, 'Default', 'Web Applications', 'Manifest Resources', APP_ID)

/**
 * Switches with which the browser opens a host window as it starts. The last one is to keep it running after its last
 * window closes, as it does without them, but Chromium 156 ends some two seconds later all the same.
 */
export const startWithHost = (url: string): string[] => [
  `--app-id=${APP_ID}`,
  `--app-launch-url-for-shortcuts-menu-item=${url}`,
  '--keep-alive-for-test',
]

/**
 * Installs the host app if it is missing. Returns false if the browser has no such apps, or isn't allowed to install
 * one.
 */
export async function provideHostApp(browser: ProtocolSession): Promise<boolean> {
  try {
    await browser
      .send('PWA.getOsAppState', { manifestId: HOST_APP })
      .catch(() =>
        browser.send('PWA.install', { manifestId: HOST_APP, installUrlOrBundleUrl: `${SHELL_ORIGIN}/` }),
      )
  } catch {
    return false
  }
  for (const name of PERMISSIONS)
    browser
      .send('Browser.setPermission', { origin: HOST_ORIGIN, permission: { name }, setting: 'granted' })
      // If the browser doesn't know a permission, no page can ask for it either.
      .catch(() => {})
  return true
}

/** Programs with which the browser adds an app to a Linux desktop's launcher. */
const LAUNCHER_TOOLS = ['xdg-desktop-menu', 'xdg-icon-resource', 'xdg-mime', 'update-desktop-database']

/**
 * Returns an environment for the browser in which the launcher tools do nothing. From the launcher, the browser would
 * start without the application, and the tools take longer than all the rest of a first start.
 */
export function withoutLauncherTools(profileFolder: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return process.env
  const folder = join(profileFolder, 'Tools')
  mkdirSync(folder, { recursive: true })
  for (const tool of LAUNCHER_TOOLS)
    if (!existsSync(join(folder, tool))) writeFileSync(join(folder, tool), '#!/bin/sh\n', { mode: 0o700 })
  return { ...process.env, PATH: [folder, process.env.PATH].join(delimiter) }
}
