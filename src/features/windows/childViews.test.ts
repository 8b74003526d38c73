import { expect, test, vi } from 'vitest'
import type { Menu, MenuItem, MenuItemConstructorOptions } from '../../../shell'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { deskWindow } from '../../../test/support/windowDesk'
import { createAppBrowserWindows } from '../../lib/windows/appBrowserWindows'
import { type ApplicationMenuNeeds, applicationMenuFeature } from './applicationMenu'
import { childViewsFeature } from './childViews'
import type { WindowCompanion } from './mainWindows'

/** Two windows; `shown` are those that show the application's page. */
function twoWindows() {
  const shown = [deskWindow(), deskWindow()]
  const browsers = createAppBrowserWindows({
    findWindow: page => shown.find(({ webContents }) => webContents === page),
    createSurface: () => ({
      onState() {},
      tabIdOf: () => undefined,
      setVisible: vi.fn(),
      reloadFromMenu: vi.fn((_ignoreCache: boolean) => true),
      destroyAll: vi.fn(),
    }),
    onState() {},
  })
  const orb = { hideView: vi.fn() }
  let companion: WindowCompanion = {}
  const accompany = (entered: WindowCompanion) => {
    companion = entered
  }
  childViewsFeature({ windows: { accompany, mainAppWindows: () => shown }, browsers, orb })
  for (const window of shown) companion.opened!(window, {})
  return { shown, browsers, orb, companion }
}

test('a window’s views hide while its page is away, and its browser ends with it', () => {
  const { shown, browsers, orb, companion } = twoWindows()
  const [one, other] = shown.map(({ webContents: page }) => ({ page, surface: browsers.forSender(page) }))
  expect(browsers.forSender(one!.page)).toBe(one!.surface)
  one!.page.emit('did-start-navigation', {})
  one!.page.emit('render-process-gone', {}, {})
  expect([one!.surface.setVisible.mock.calls, orb.hideView.mock.calls.length]).toEqual([
    [[false], [false]],
    2,
  ])
  expect(other!.surface.setVisible).not.toHaveBeenCalled()

  // The other window shows the error page by now.
  shown.length = 0
  companion.closed!(one!.page.id)
  for (const { surface } of [one!, other!]) expect(surface.destroyAll).toHaveBeenCalledOnce()
  expect(() => browsers.forSender(other!.page)).toThrow('No Nuvro window is ready for this browser.')
})

test('the menu’s reload goes to an open browser panel, and otherwise to the window’s page', () => {
  const { shown, browsers } = twoWindows()
  const window = shown[0]!
  const buildFromTemplate = vi.fn<(template: MenuItemConstructorOptions[]) => Menu>()
  applicationMenuFeature({
    bridge: fakeBridge().bridge,
    Menu: { buildFromTemplate, setApplicationMenu() {} },
    browsers,
    orb: { requestOrbFromFocusedWindow() {} },
  } as unknown as ApplicationMenuNeeds)
  const items = buildFromTemplate.mock.lastCall![0].flatMap(({ submenu = [] }) => submenu)
  const forceReload = () =>
    items.find(({ label }) => label === 'Force Reload')!.click!({} as MenuItem, window)

  const { reloadFromMenu } = browsers.forSender(window.webContents)
  forceReload()
  expect(reloadFromMenu).toHaveBeenCalledWith(true)
  expect(window.webContents.reloadIgnoringCache).not.toHaveBeenCalled()
  reloadFromMenu.mockReturnValue(false)
  forceReload()
  expect(window.webContents.reloadIgnoringCache).toHaveBeenCalledOnce()
})
