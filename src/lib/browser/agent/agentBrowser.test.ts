import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { agentPage } from '../../../../test/support/agentPage'
import { createAgentBrowser } from './agentBrowser'

const SHOP = 'https://shop.example/'
const sleep = (ms: number) => new Promise(done => setTimeout(done, ms))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function browsing() {
  const page = agentPage()
  const browser = createAgentBrowser({
    sleep,
    createWindow: () => ({
      webContents: page,
      isDestroyed: page.isDestroyed,
      destroy: page.close,
      isVisible: () => false,
    }),
    allowNavigation: url => new URL(url).host === 'shop.example',
  })
  async function after(ms: number, name: string, args: object) {
    const result = browser.call(name, args)
    await vi.advanceTimersByTimeAsync(ms)
    return result
  }
  await after(100, 'browser_open', { url: SHOP })
  return { page, browser, after }
}

test('a page that hangs gets no click, and one that closes ends the wait at once', async () => {
  const { page, browser, after } = await browsing()
  page.executeJavaScript.mockReset().mockReturnValue(new Promise(() => {}))
  expect(await after(10_000, 'browser_click', { ref: 1 })).toEqual({
    ok: false,
    error: 'The page did not respond.',
  })
  expect(page.executeJavaScript).toHaveBeenCalledOnce()

  const reading = browser.call('browser_read')
  page.close()
  expect(await reading).toEqual({ ok: false, error: 'That tab was closed during the action.' })
})

test('a page that is only read can’t open a window or fill the clipboard', async () => {
  const { page, after } = await browsing()
  page.executeJavaScript.mockResolvedValue({})
  const presses = () => page.executeJavaScript.mock.calls.filter(([, isPress]) => isPress).length
  await after(0, 'browser_read', {})
  expect(presses()).toBe(0)
  await after(5100, 'browser_click', { ref: 1 })
  expect(presses()).toBe(1)
})

test('a region that stays busy is told after five seconds', async () => {
  const { page, after } = await browsing()
  page.executeJavaScript.mockResolvedValue({})
  expect(await after(5100, 'browser_click', { ref: 1 })).toMatchObject({
    error: expect.stringContaining('still loading'),
  })
})

test('the address rule holds for what the agent opens and for where the page goes by itself', async () => {
  const { page, browser, after } = await browsing()
  expect(await after(0, 'browser_open', { url: 'other.example' })).toMatchObject({ ok: false })
  expect([browser.takeBlockedNavigation(), browser.takeBlockedNavigation()]).toEqual([
    'https://other.example/',
    null,
  ])

  const isStopped = (event: string, url: string) => {
    const preventDefault = vi.fn()
    page.emit(event, { preventDefault }, url)
    return preventDefault.mock.calls.length > 0
  }
  expect(isStopped('will-navigate', `${SHOP}next`)).toBe(false)
  expect(isStopped('will-navigate', 'ftp://shop.example/')).toBe(true)
  expect(isStopped('will-redirect', 'https://other.example/')).toBe(true)
  expect(isStopped('will-redirect', 'makes the rule throw')).toBe(true)
})

test('the hidden window closes ten minutes after the last call', async () => {
  const { page, after } = await browsing()
  await vi.advanceTimersByTimeAsync(9 * 60_000)
  await after(9 * 60_000, 'browser_read', {})
  expect(page.isDestroyed()).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(page.isDestroyed()).toBe(true)
})
