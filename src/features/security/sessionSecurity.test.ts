import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { noSecurityNeighbours } from '../../../test/support/neighbours'
import { type BrowsingStorage, configureSessionSecurity } from './sessionSecurity'

const PAGE = 'file:///app/dist/index.html'

type Handler<Name extends keyof BrowsingStorage> = BrowsingStorage[Name] extends (handler: infer H) => void
  ? H
  : never

function secured() {
  const [own, foreign] = [fakeWindow(PAGE), fakeWindow('https://example.com/')]
  const tab = fakeWindow('https://example.com/').webContents
  let receive: Parameters<BrowsingStorage['webRequest']['onHeadersReceived']>[0] = () => {}
  let request: Handler<'setPermissionRequestHandler'> = () => {}
  let check: Handler<'setPermissionCheckHandler'> = () => true
  const takenByBrowser = vi.fn()
  configureSessionSecurity({
    session: {
      webRequest: {
        onHeadersReceived(listener) {
          receive = listener
        },
      },
      setPermissionRequestHandler(handler) {
        request = handler
      },
      setPermissionCheckHandler(handler) {
        check = handler
      },
    },
    windows: () => [own, foreign],
    isTrustedRendererFrameUrl: address => address === PAGE,
    buildCspHeader: () => "default-src 'self'",
    browser: {
      ...noSecurityNeighbours.browser,
      permissionGate: {
        handle: (page, permission) => page === tab && permission === 'media' && !takenByBrowser(),
        isGranted: page => page === tab,
      },
    },
  })
  const headersOf = (
    url: string,
    webContentsId: number | undefined,
    responseHeaders: Record<string, string[]>,
  ) => {
    const pass = vi.fn()
    receive({ url, webContentsId, responseHeaders }, pass)
    return pass.mock.calls[0]![0].responseHeaders
  }
  const granted = (
    page: typeof tab,
    permission: string,
    details = { isMainFrame: true, requestingUrl: PAGE },
  ) => {
    const answer = vi.fn()
    request(page, permission, answer, details)
    return answer.mock.calls[0]?.[0]
  }
  const held = (page: typeof tab, permission: string) =>
    check(page, permission, 'file:///', { isMainFrame: true, requestingUrl: PAGE })
  return { own: own.webContents, foreign: foreign.webContents, tab, headersOf, granted, held, takenByBrowser }
}

test('the application page carries its own policy and no other; foreign responses keep theirs', () => {
  const { own, tab, headersOf } = secured()
  const headers = { 'content-security-policy': ['default-src *'], 'X-Other': ['1'] }
  expect(headersOf(PAGE, own.id, headers)).toEqual({
    'Content-Security-Policy': ["default-src 'self'"],
    'X-Other': ['1'],
  })
  expect(headersOf('file:///app/dist/main.js', own.id, headers)).toBe(headers)
  expect(headersOf(PAGE, tab.id, headers)).toBe(headers)
  expect(headersOf(PAGE, undefined, headers)).toBe(headers)
})

test('the application page may use the microphone and go full screen, and nothing else', () => {
  const { own, foreign, granted, held } = secured()
  const wanted = ['media', 'fullscreen', 'geolocation', 'notifications', 'clipboard-read']
  expect(wanted.filter(permission => granted(own, permission))).toEqual(['media', 'fullscreen'])
  expect(wanted.filter(permission => held(own, permission))).toEqual(['media'])
  expect(granted(own, 'media', { isMainFrame: false, requestingUrl: PAGE })).toBe(false)
  expect(granted(own, 'media', { isMainFrame: true, requestingUrl: 'https://example.com/' })).toBe(false)
  expect(granted(foreign, 'media')).toBe(false)
})

test('the browser answers for its own tabs', () => {
  const { tab, granted, held, takenByBrowser } = secured()
  expect(granted(tab, 'media')).toBeUndefined()
  expect(takenByBrowser).toHaveBeenCalledTimes(1)
  expect(granted(tab, 'fullscreen')).toBe(false)
  expect(held(tab, 'media')).toBe(true)
})
