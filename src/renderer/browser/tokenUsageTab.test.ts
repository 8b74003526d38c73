import { expect, test } from 'vitest'
import type { BrowserSurfaceState } from '../../types'
import { openTokenUsageTab } from './tokenUsageTab'

const dashboard = '/dashboard/admin?section=token-usage'
const signIn = (target: string) => `https://app.test/login?returnTo=${encodeURIComponent(target)}`

test.each([
  [`https://app.test${dashboard}`, true],
  [signIn(dashboard), true],
  [signIn(`//other.test${dashboard}`), false],
  [`https://other.test${dashboard}`, false],
  ['https://app.test/dashboard/admin', false],
  ['', false],
])('a full browser with a tab at %s shows the dashboard: %s', async (url, isShown) => {
  const answer = await openTokenUsageTab(
    {
      browserGetState: async () => ({ ok: true, state: { tabs: [{ id: 1, url }] } as BrowserSurfaceState }),
      browserActivateTab: async () => ({ ok: true }),
      browserOpenTab: async () => ({ ok: false, reason: 'tab_cap' }),
    },
    'https://app.test',
  )
  expect(answer).toEqual(isShown ? { ok: true } : { ok: false, reason: 'tab_cap' })
})
