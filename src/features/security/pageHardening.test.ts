import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { noSecurityNeighbours } from '../../../test/support/neighbours'
import { createPageHardening, type NewPage } from './pageHardening'

const PAGE = 'file:///app/dist/index.html'

function hardened(kind: 'window' | 'browser' | 'orb' = 'window') {
  let open: Parameters<NewPage['setWindowOpenHandler']>[0] = () => ({ action: 'deny' })
  const page = Object.assign(new EventEmitter(), fakeWindow(PAGE).webContents, {
    setWindowOpenHandler(handler: typeof open) {
      open = handler
    },
  })
  const openExternal = vi.fn(async (_address: string) => {})
  const openPdfLinkInBrowser = vi.fn(async (_page: unknown, _address: string) => true)
  const printed: string[] = []
  createPageHardening({
    isTrustedRendererFrameUrl: address => address === PAGE,
    openOrdinaryExternal: openExternal,
    browser: {
      ...noSecurityNeighbours.browser,
      isInAppBrowserWebContents: () => kind === 'browser',
      openPdfLinkInBrowser,
    },
    orb: {
      allowsNavigation: (_page, address) => kind === 'orb' && address.startsWith('http://127.0.0.1:4000/'),
      handlesExternal: () => kind === 'orb',
    },
    print: line => printed.push(line),
  })(page)

  /** True when the page may go there. */
  const goes = (event: 'will-navigate' | 'will-redirect', url: string) => {
    const preventDefault = vi.fn()
    page.emit(event, { preventDefault }, url)
    return preventDefault.mock.calls.length === 0
  }
  const opened = () => openExternal.mock.calls.map(([address]) => address)
  return {
    page,
    open: (url: string, from = PAGE) => open({ url, referrer: { url: from } }),
    goes,
    opened,
    openPdfLinkInBrowser,
    printed,
  }
}

test('a link for a new window opens in the person’s own browser, and only an ordinary one', () => {
  const { open, opened } = hardened()
  const links = ['https://example.com/', 'mailto:ada@example.com', 'file:///etc/passwd', 'tarquen://x']
  expect(links.map(link => open(link))).toEqual(links.map(() => ({ action: 'deny' })))
  expect(opened()).toEqual(['https://example.com/', 'mailto:ada@example.com'])
})

test('a link in a PDF opens beside it, or outside when no browser takes it', async () => {
  const { open, opened, openPdfLinkInBrowser } = hardened()
  open('https://example.com/1', 'blob:file:///7')
  openPdfLinkInBrowser.mockRejectedValueOnce(new Error('no browser'))
  open('https://example.com/2', 'blob:file:///7')
  await vi.waitFor(() => expect(opened()).toEqual(['https://example.com/2']))
})

test.each([
  ['window', PAGE, true, []],
  ['window', 'https://example.com/', false, ['https://example.com/']],
  ['window', 'file:///etc/passwd', false, []],
  ['browser', 'https://example.com/', true, []],
  ['orb', 'http://127.0.0.1:4000/next', true, []],
  ['orb', 'https://example.com/', false, []],
] as const)('a page of a %s goes to %s: %s', (kind, address, allowed, outside) => {
  for (const event of ['will-navigate', 'will-redirect'] as const) {
    const { goes, opened } = hardened(kind)
    expect(goes(event, address)).toBe(allowed)
    expect(opened()).toEqual(outside)
  }
})

test('a development build prints what its pages report', () => {
  const { page, printed } = hardened()
  page.emit('console-message', { level: 'error', message: 'Oops', sourceId: 'main.js', lineNumber: 7 })
  page.emit('render-process-gone', {}, { reason: 'crashed' })
  page.emit('did-fail-load', {}, -6, 'ERR_FILE_NOT_FOUND', undefined)
  expect(printed).toEqual([
    '[renderer:error] Oops (main.js:7)',
    '[renderer:gone] crashed exitCode=unknown',
    '[renderer:load-failed] -6 ERR_FILE_NOT_FOUND ',
  ])
})
