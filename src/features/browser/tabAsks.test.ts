import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { browserAtWork } from '../../../test/support/browserAtWork'
import type { Page } from '../../lib/security/pages'
import { tabAsksFeature } from './tabAsks'

function asking() {
  const { surface, pageOf } = browserAtWork()
  const window = Object.assign(new EventEmitter(), { isDestroyed: () => false }) as never as Page &
    EventEmitter
  const pushed: string[] = []
  const asks = tabAsksFeature({
    bridge: {
      handle() {},
      push: (_page: Page, name: string, ask?: { requestId: number }) =>
        pushed.push(`${name.slice(9)} ${ask?.requestId ?? ''}`.trim()),
    } as never,
    isTrustedSender: () => true,
    windows: { accompany: ({ opened }) => opened?.({ webContents: window } as never, {}) },
    browsers: {
      peek: () => surface,
      ownsWebContents: page => surface.tabIdOf(page) !== undefined,
      placeOfTab(page) {
        const tabId = surface.tabIdOf(page)
        return tabId === undefined ? undefined : { owner: window, tabId }
      },
    },
    logTelemetry() {},
  })
  return { surface, pageOf, window, pushed, ...asks }
}

test('a yes holds for one origin and permission, a no is asked again, and a question ends with its page', async () => {
  const { surface, pageOf, window, pushed, permissionGate: gate } = asking()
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
  expect(pushed).toEqual(
    [1, 2, 3, 4].flatMap(request => [`PermissionAsk ${request}`, `PermissionClear ${request}`]),
  )
})

test('an engine’s sign-in shows its tab, and a page that was loaded anew hears what still waits', async () => {
  const { surface, pageOf, window, pushed, permissionGate, loginGate, pageListens } = asking()
  const [asked, other] = [surface.openTab('garden.example')!, surface.openTab('other.example')!]
  pageOf(asked).arrive('https://garden.example/login')
  permissionGate.handle(pageOf(other) as never, 'media', () => {}, {
    requestingUrl: 'https://other.example/',
  })
  void loginGate.ask(pageOf(asked) as never)
  expect([surface.getState().activeTabId, pushed.splice(0)]).toEqual([
    asked,
    ['PermissionAsk 1', 'PanelOpen', 'LoginAsk 1'],
  ])

  pageListens(window)
  permissionGate.resolve(1, true)
  window.emit('did-start-navigation')
  pageListens(window)
  pageListens(window)
  expect(pushed).toEqual(['PermissionClear 1', 'PanelOpen', 'LoginAsk 1'])
})
