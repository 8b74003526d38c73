import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { agentPage } from '../../../../test/support/agentPage'
import { createBrowserLoginAskGate, type LoginNotice } from './loginAsk'

const FIVE_MINUTES = 300_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function asking() {
  const notices: LoginNotice[] = []
  const gate = createBrowserLoginAskGate({ notify: notice => notices.push(notice) })
  const page = agentPage('https://shop.example/login')
  return { gate, page, notices, outcome: gate.ask(page, { reason: 'For your orders' }) }
}

test('a sign-in that is seen to finish needs no Done, but a probe that a navigation overtook proves nothing', async () => {
  const { gate, page, notices, outcome } = asking()
  await expect(gate.ask(page)).rejects.toThrow('already waiting')
  page.executeJavaScript.mockResolvedValue({ ready: true, hasPassword: false })
  await vi.advanceTimersByTimeAsync(1000)
  await page.loadURL('https://shop.example/home')
  page.executeJavaScript
    .mockResolvedValueOnce({ ready: true, hasPassword: true })
    .mockRejectedValueOnce(new Error('The document has gone.'))
    .mockImplementationOnce(async () => page.loadURL(page.getURL()).then(() => ({ ready: true })))
  await vi.advanceTimersByTimeAsync(1500)
  expect(gate.isSuspended(page)).toBe(true)

  await vi.advanceTimersByTimeAsync(500)
  expect(await outcome).toEqual({ loggedIn: true, auto: true })
  expect(notices.map(({ type }) => type)).toEqual(['ask', 'clear'])
  expect([gate.resolve(1, true), vi.getTimerCount(), page.eventNames()]).toEqual([false, 0, []])
})

test.each([true, false])(
  'after five minutes the person is asked once whether they go on: %s',
  async goesOn => {
    const { gate, page, notices, outcome } = asking()
    await vi.advanceTimersByTimeAsync(FIVE_MINUTES)
    expect(notices.at(-1)).toMatchObject({ retry: true, reason: 'Still signing in?' })
    gate.resolve(1, goesOn)
    expect(gate.isSuspended(page)).toBe(goesOn)
    await vi.advanceTimersByTimeAsync(FIVE_MINUTES)
    expect(await outcome).toEqual({ loggedIn: false, reason: 'timeout' })
  },
)

test('closing the tab ends the wait', async () => {
  const { page, outcome } = asking()
  page.close()
  expect(await outcome).toEqual({ loggedIn: false })
})
