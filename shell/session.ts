/** The browsing storage that all windows share, and the rules for what its pages receive and may do. */
import type { Protocol } from 'devtools-protocol'
import { runningEngine } from './startEngine'
import type { WebContents } from './webContents'

export type ResponseHeaders = Record<string, string[]>

export interface OnHeadersReceivedDetails {
  webContentsId: number
  url: string
  statusCode: number
  responseHeaders: ResponseHeaders
}

/** Sees the response to every document, before the page does. Without an answer's headers they stay as they are. */
export type OnHeadersReceivedListener = (
  details: OnHeadersReceivedDetails,
  callback: (response: { responseHeaders?: ResponseHeaders }) => void,
) => void

export type Permission = keyof typeof PERMISSIONS

export interface PermissionDetails {
  requestingUrl: string
  isMainFrame: boolean
}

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

/** What a page can ask for, in the browser's own terms. */
const PERMISSIONS = {
  'clipboard-read': ['clipboardReadWrite'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
  'display-capture': ['displayCapture'],
  geolocation: ['geolocation'],
  'idle-detection': ['idleDetection'],
  media: ['audioCapture', 'videoCapture'],
  midi: ['midi'],
  notifications: ['notifications'],
  pointerLock: ['pointerLock'],
} satisfies Record<string, Protocol.Browser.PermissionType[]>

let headersReceived: OnHeadersReceivedListener | null = null
let permissionRequest: PermissionRequestHandler | null = null
let permissionCheck: PermissionCheckHandler | null = null

const defaultSession = {
  webRequest: {
    onHeadersReceived(listener: OnHeadersReceivedListener | null): void {
      headersReceived = listener
    },
  },
  /**
   * Asked for every permission as soon as a page is there, since the browser wants to know beforehand. A later answer
   * holds from then on.
   */
  setPermissionRequestHandler(handler: PermissionRequestHandler | null): void {
    permissionRequest = handler
  },
  /** What it denies is not granted, whatever the other handler says. */
  setPermissionCheckHandler(handler: PermissionCheckHandler | null): void {
    permissionCheck = handler
  },
  clearCache: clearCaches,
  /** The browser keeps compiled scripts with its cache and clears both together. */
  clearCodeCaches: clearCaches,
}

export type Session = typeof defaultSession
export const session = { defaultSession }

async function clearCaches(): Promise<void> {
  const engine = await runningEngine()
  const page = await engine.hiddenPage()
  await page.send('Network.clearBrowserCache')
}

/** The headers with which a document reaches its page. */
export function receivedHeaders(details: OnHeadersReceivedDetails): Promise<ResponseHeaders> {
  return new Promise(resolve => {
    if (!headersReceived) return resolve(details.responseHeaders)
    headersReceived(details, ({ responseHeaders = details.responseHeaders }) => resolve(responseHeaders))
  })
}

/** Tells the browser what the page that `contents` now shows may do. */
export function decidePermissions(contents: WebContents): void {
  const url = contents.getURL()
  const origin = originOf(url)
  const request = permissionRequest
  if (!request || !origin) return
  const details: PermissionDetails = { requestingUrl: url, isMainFrame: true }
  const granted: Protocol.Browser.PermissionType[] = []
  let askedAll = false
  for (const permission of Object.keys(PERMISSIONS) as Permission[]) {
    if (permissionCheck && !permissionCheck(contents, permission, origin, details)) continue
    const answer = (yes: boolean) => {
      if (yes) granted.push(...PERMISSIONS[permission])
      if (yes && askedAll) grant(origin, granted)
    }
    request(contents, permission, answer, details)
  }
  askedAll = true
  grant(origin, granted)
}

/** Whatever isn't among the permissions is denied. */
function grant(origin: string, permissions: Protocol.Browser.PermissionType[]) {
  runningEngine()
    .then(({ browser }) => browser.send('Browser.grantPermissions', { origin, permissions }))
    // The browser has ended, and with it the page.
    .catch(() => {})
}

/** Pages on disk have one origin in common. Pages that come from nowhere have none, and get no permission. */
function originOf(url: string): string | undefined {
  if (url.startsWith('file:')) return 'file://'
  return /^https?:/.test(url) ? new URL(url).origin : undefined
}
