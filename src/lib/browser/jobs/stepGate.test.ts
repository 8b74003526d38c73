import { expect, test, vi } from 'vitest'
import type { Fields } from '../../base/json/fields'
import type { ElementDescription } from '../agent/clickGate'
import { checkUrl } from './rules'
import { REFUSED, runAction } from './stepGate'

const SHOP = 'https://www.amazon.com'
const RUNS = { ok: true, text: 'The page' }
const { host, approval, secret } = REFUSED

const browserAt = (url: string, target: ElementDescription = {}) => ({
  call: vi.fn(async () => ({ ok: true as const, text: 'The page' })),
  describe: async () => target,
  currentUrl: () => url,
  takeBlockedNavigation: () => null,
  clear: vi.fn(async () => {}),
})
const link = (label: string, href = `${SHOP}/trowel`) => ({ tag: 'a', label, href })
const searchBox = { tag: 'input', isField: true, inForm: true }

test.each<[string, Fields, ElementDescription, object]>([
  ['open', { url: 'www.amazon.com./trowel' }, {}, RUNS],
  ['open', { url: 'http://www.amazon.com' }, {}, host],
  ['open', { url: 'https://ann@www.amazon.com' }, {}, host],
  ['open', { url: 'https://music.amazon.com' }, {}, host],
  ['open', { url: `${SHOP}/gp?step=goToCheckout` }, {}, approval],
  ['click', {}, link('10 EUR'), RUNS],
  ['click', {}, link('EUR 10'), approval],
  ['click', {}, link('Start your trial'), approval],
  ['click', {}, link('Next', `${SHOP}/buy/1`), approval],
  ['click', {}, link('Next', 'https://other.example'), host],
  ['click', {}, link('Open', 'javascript:go()'), approval],
  ['click', {}, { tag: 'button', label: 'Next' }, RUNS],
  ['click', {}, { tag: 'button', label: 'Next', isSubmit: true }, approval],
  ['click', {}, { tag: 'button', label: 'Next', extra: 'placeYourOrder1' }, approval],
  ['click', {}, { tag: 'button', label: 'Continue' }, approval],
  ['click', {}, { role: 'tab', label: 'Reviews' }, RUNS],
  ['type', {}, searchBox, RUNS],
  ['type', { submit: 'yes' }, searchBox, approval],
  ['type', {}, { type: 'password' }, secret],
  ['type', {}, { autocomplete: 'billing cc-number' }, secret],
  ['press', { key: 'Enter' }, { missing: true }, RUNS],
  ['press', { key: 'Enter' }, { ...link('Next'), inForm: true }, approval],
  ['press', { key: 'Space' }, searchBox, approval],
  ['press', { key: 'Tab' }, searchBox, RUNS],
])('%s %j on %j', async (action, args, target, result) => {
  const browser = browserAt(SHOP, target)
  expect(await runAction(browser, `browser_${action}`, args)).toEqual(result)
  expect(browser.call).toHaveBeenCalledTimes(result === RUNS ? 1 : 0)
})

test('a page off the list is left, and nothing of it is told', async () => {
  const browser = browserAt('https://other.example')
  expect(await runAction(browser, 'browser_read', {})).toBe(host)
  expect(browser.call).not.toHaveBeenCalled()
  expect(await runAction(browser, 'browser_open', { url: SHOP, new_tab: true })).toBe(host)
  expect(browser.call).toHaveBeenCalledWith('browser_open', { url: `${SHOP}/` })
  expect(browser.clear).toHaveBeenCalledTimes(2)
})

test('no list opens a denied domain', () => {
  expect(checkUrl('https://www.paypal.com', ['www.paypal.com'])).toEqual({ ok: false, reason: 'denied' })
})
