import { expect, test, vi } from 'vitest'
import { Session } from '../../../../shell/session'
import type { Page } from '../../security/pages'
import { orbAddress } from '../servers/orbLink'
import type { OrbServerResult } from '../servers/orbServers'
import { linkQuestion } from './leavingLinks'
import { createOrbTabs } from './orbTabs'

const key = 'Ab3_-'.repeat(8).concat('xyZ')

test.each([
  `https://example.org/?k=${key.toUpperCase()}`,
  `https://example.org/?k=%zz${Buffer.from(key).toString('hex').replace(/../g, '%25$&')}`,
  `https://example.org/xy${Buffer.from(`t=${key}`).toString('base64url')}`,
  `https://example.org/#f${Buffer.from(key).toString('hex')}`,
  'https://ann@example.org/',
  'mailto:ann@example.org',
])('%s never leaves the orb', address => {
  expect(linkQuestion(address, [key])).toBeNull()
})

test("the newest request wins, and the view reaches only that orb's origin", async () => {
  const session = new Session('nuvro-orb', false)
  const page = { id: 1 } as Page
  const alive = { isDestroyed: () => false, on() {}, once() {} }
  const webContents = { ...alive, id: 2, getURL: () => '', loadURL: vi.fn(async () => {}) }
  const view = { webContents, setBounds: vi.fn(), setBackgroundColor() {} }
  const window = { ...alive, webContents: { getZoomFactor: () => 1.25 }, contentView: { addChildView() {} } }
  const answers: Record<string, (result: OrbServerResult) => void> = {}
  const tabs = createOrbTabs({
    createView: () => view as never,
    findWindow: () => window as never,
    fromPartition: () => session,
    servers: { keys: () => [key], ensure: root => new Promise(answer => (answers[root] = answer)) },
    ask: vi.fn(),
    openExternal: vi.fn(),
    onResult() {},
    logTelemetry() {},
  })
  tabs.setBounds(page, { x: '10', y: 20, width: 300, height: -1 })
  tabs.setVisible(page, true)
  const [older, newer] = [tabs.open(page, '/a'), tabs.open(page, '/b')]
  answers['/b']!({ ok: true, reused: false, ...orbAddress(7002, key) })
  await newer
  answers['/a']!({ ok: true, reused: false, ...orbAddress(7001, key) })
  await older
  expect(webContents.loadURL.mock.calls).toEqual([[orbAddress(7002, key).url]])
  expect(view.setBounds.mock.calls).toEqual([[{ x: 13, y: 25, width: 375, height: 0 }]])

  const isCancelled = async (url: string, webContentsId = 2) =>
    (await session.judge({ webContentsId, url, method: 'GET', resourceType: 'other' })).cancel
  expect(await isCancelled('http://127.0.0.1:7002/state')).toBe(false)
  expect(await isCancelled('http://127.0.0.1:7002/state', 3)).toBe(true)
  for (const url of ['http://127.0.0.1:7001/', 'http://localhost:7002/', 'http://ann@127.0.0.1:7002/'])
    expect(await isCancelled(url), url).toBe(true)
  const responseHeaders = { 'content-security-policy': ['its own'] }
  expect(
    await session.headersFor({
      webContentsId: 2,
      url: 'http://127.0.0.1:7002/',
      statusCode: 200,
      responseHeaders,
    }),
  ).toEqual({
    'content-security-policy': ['its own', expect.stringContaining('connect-src http://127.0.0.1:7002;')],
  })
})
