/**
 * What a page may do. The browser's questions go to the rules of the page's session. Without a rule, the answer is no.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import type { WebContents } from './webContents'

export type Permission = keyof typeof PERMISSIONS

export interface PermissionDetails {
  requestingUrl: string
  isMainFrame: boolean
}

/** The handler may call `callback` at any later time. */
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

/**
 * What a page can ask for, and the browser's names for it. Everything else, such as access to devices, is always
 * refused.
 */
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

/** Names that views use for permissions, if they differ from ours. */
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
  // The browser tells only the origin. A child frame of the same origin counts as the main frame, since it could act
  // through the page anyway.
  const isMainFrame = originOf(origin) === originOf(contents.getURL())
  const requestingUrl = isMainFrame ? contents.getURL() : origin
  if (permission && permissionRequest)
    permissionRequest(contents, permission, answer, { requestingUrl, isMainFrame })
  else answer(false)
}

/** Tells the browser what the document of `contents` may do without asking, and that it may do nothing else. */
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
 * Lets a view's next document ask about notifications. By itself, a view refuses them without a question, and tells the
 * page so, which then doesn't even offer them. `askForNotifications` handles the page's question.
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

/** Settles when the page may check whether it may show notifications. After a "no" it can ask again. */
export async function askForNotifications(contents: WebContents, browser: ProtocolSession): Promise<void> {
  const origin = originOf(contents.getURL())
  // Only a page that the person has clicked may ask. Most sites would ask as soon as they open, and few people want
  // that.
  if (!origin || !contents.takePress()) return
  const granted = await new Promise<boolean>(answer =>
    askPermission(contents, 'notifications', origin, answer),
  )
  if (granted) await set(browser, origin, ['notifications'], 'granted')
}

/**
 * Lets a page from this computer reach other addresses on it. A document that we pass to the browser counts as one from
 * the internet, wherever it came from.
 */
export async function keepLoopbackAccess(url: string, browser: ProtocolSession): Promise<void> {
  const { hostname, origin } = new URL(url)
  if (/^(127\.0\.0\.1|(.+\.)?localhost)$/.test(hostname))
    await set(browser, origin, ['loopback-network', 'local-network-access'], 'granted')
}

/** Errors are ignored: if the browser doesn't know a permission, no page needs it. */
const set = (
  browser: ProtocolSession,
  origin: string,
  names: string[],
  setting: 'granted' | 'denied' | 'prompt',
) =>
  Promise.allSettled(
    names.map(name => browser.send('Browser.setPermission', { origin, permission: { name }, setting })),
  )

/** Undefined for pages that don't come from a server. */
const originOf = (url: string): string | undefined => (/^https?:/.test(url) ? new URL(url).origin : undefined)
