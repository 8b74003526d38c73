/** What a page may do: the browser's questions go to the rules of the page's session. Without a rule, it is no. */
import type { ProtocolSession } from './browser/protocolPipe'
import type { WebContents } from './webContents'

export type Permission = keyof typeof PERMISSIONS

export interface PermissionDetails {
  requestingUrl: string
  isMainFrame: boolean
}

/** May answer at any later time. */
export type PermissionRequestHandler = (
  webContents: WebContents,
  permission: Permission,
  callback: (granted: boolean) => void,
  details: PermissionDetails,
) => void

export type PermissionCheckHandler = (
  webContents: WebContents,
  permission: Permission,
  requestingOrigin: string,
  details: PermissionDetails,
) => boolean

/** What a page can ask for, in the browser's own terms. Devices and all else are always refused. */
const PERMISSIONS = {
  'clipboard-read': ['clipboard-read'],
  'clipboard-sanitized-write': ['clipboard-write'],
  'display-capture': ['display-capture'],
  fullscreen: [],
  geolocation: ['geolocation'],
  'idle-detection': ['idle-detection'],
  media: ['microphone', 'camera'],
  midi: ['midi'],
  notifications: ['notifications'],
  pointerLock: ['pointer-lock'],
}

/** Where a view's name for what it asks isn't ours. */
const ASKED_AS: Record<string, Permission> = {
  clipboardReadWrite: 'clipboard-read',
  clipboardSanitizedWrite: 'clipboard-sanitized-write',
}

const ALL = Object.keys(PERMISSIONS) as Permission[]

export function askPermission(
  contents: WebContents,
  name: string,
  origin: string,
  answer: (granted: boolean) => void,
): void {
  const permission = ASKED_AS[name] ?? ALL.find(own => own === name)
  const { permissionRequest } = contents.session.rules
  // The browser names only the origin. A frame of the page's own origin could do it through the page anyway.
  const isMainFrame = originOf(origin) === originOf(contents.getURL())
  const requestingUrl = isMainFrame ? contents.getURL() : origin
  if (permission && permissionRequest)
    permissionRequest(contents, permission, answer, { requestingUrl, isMainFrame })
  else answer(false)
}

/** Tells the browser what the document of `contents` holds without asking, and that it gets nothing else. */
export function decidePermissions(contents: WebContents, browser: ProtocolSession): void {
  const url = contents.getURL()
  const origin = originOf(url)
  if (!origin) return
  const { permissionCheck } = contents.session.rules
  for (const permission of ALL) {
    const held = permissionCheck?.(contents, permission, origin, { requestingUrl: url, isMainFrame: true })
    void set(browser, origin, PERMISSIONS[permission], held ? 'granted' : 'denied')
  }
}

/**
 * A view is never asked about notifications: it refuses them, and says so to the page, which then doesn't even offer
 * them. So its next document is told that it may ask, and `askForNotifications` carries its question.
 */
export async function offerNotifications(
  contents: WebContents,
  url: string,
  browser: ProtocolSession,
): Promise<void> {
  const origin = originOf(url)
  const { permissionCheck } = contents.session.rules
  const details = { requestingUrl: url, isMainFrame: true }
  const held = origin && permissionCheck?.(contents, 'notifications', origin, details)
  if (origin) await set(browser, origin, ['notifications'], held ? 'granted' : 'prompt')
}

/** Settles when the page may look whether it has them. A no leaves it free to ask again. */
export async function askForNotifications(contents: WebContents, browser: ProtocolSession): Promise<void> {
  const origin = originOf(contents.getURL())
  // As they come to a page, most sites would ask, and few people would want it.
  if (!origin || !contents.takePress()) return
  const granted = await new Promise<boolean>(answer =>
    askPermission(contents, 'notifications', origin, answer),
  )
  if (granted) await set(browser, origin, ['notifications'], 'granted')
}

/** A document that we hand to the browser counts as one from the internet, even when it came from this computer. */
export async function keepLoopbackAccess(url: string, browser: ProtocolSession): Promise<void> {
  const { hostname, origin } = new URL(url)
  if (/^(127\.0\.0\.1|(.+\.)?localhost)$/.test(hostname))
    await set(browser, origin, ['loopback-network', 'local-network-access'], 'granted')
}

/** A browser that doesn't know a permission has no page that needs it. */
const set = (
  browser: ProtocolSession,
  origin: string,
  names: string[],
  setting: 'granted' | 'denied' | 'prompt',
) =>
  Promise.allSettled(
    names.map(name => browser.send('Browser.setPermission', { origin, permission: { name }, setting })),
  )

/** Pages that come from nowhere have none. */
const originOf = (url: string): string | undefined => (/^https?:/.test(url) ? new URL(url).origin : undefined)
