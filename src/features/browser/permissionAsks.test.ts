import { expect, test, vi } from 'vitest'
import { browserAtWork } from '../../../test/support/browserAtWork'
import type { Page } from '../../lib/security/pages'
import { permissionAsksFeature } from './permissionAsks'

test('a yes holds for one origin and permission, a no is asked again, and a question ends with its page', async () => {
  const { surface, pageOf } = browserAtWork()
  const window = { isDestroyed: () => false } as Page
  const told: string[] = []
  const gate = permissionAsksFeature({
    bridge: {
      handle() {},
      push: (_page: Page, name: string, ask: { requestId: number }) =>
        told.push(`${name.slice(19)} ${ask.requestId}`),
    } as never,
    isTrustedSender: () => true,
    browsers: {
      ownsWebContents: page => surface.tabIdOf(page) !== undefined,
      placeOfTab(page) {
        const tabId = surface.tabIdOf(page)
        return tabId === undefined ? undefined : { owner: window, tabId }
      },
    },
    logTelemetry() {},
  })
  const id = surface.openTab()!
  const tab = pageOf(id)
  const answers = vi.fn()
  const ask = (permission: string, requestingUrl = 'https://garden.example/a', page: unknown = tab) =>
    gate.handle(page as Page, permission, answers, { requestingUrl })

  expect([ask('fullscreen'), ask('media', undefined, window)]).toEqual([false, false])
  ask('media', 'about:blank')
  ask('media')
  gate.resolve(1, 'yes')
  ask('media')
  gate.resolve(2, true)
  ask('media', 'https://garden.example/b')
  ask('geolocation')
  tab.arrive('https://other.example/')
  expect(gate.resolve(3, true)).toBe(false)
  ask('media', 'http://garden.example/')
  await surface.closeTab(id)

  expect(answers.mock.calls.flat()).toEqual([false, false, true, true, false, false])
  expect(told).toEqual([1, 2, 3, 4].flatMap(request => [`Ask ${request}`, `Clear ${request}`]))
})
