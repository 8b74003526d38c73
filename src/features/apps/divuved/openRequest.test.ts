import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { createMainBridge } from '../../../../bridge/main'
import { fakeIpc } from '../../../../test/support/fakeIpc'
import { createDivuved99Request } from './openRequest'

function appWindow(openPage: ReturnType<typeof fakeIpc>['openPage'], state: { focused?: boolean }) {
  const { page, tarquen } = openPage()
  const events = new EventEmitter()
  let requests = 0
  tarquen.onDivuved99OpenRequest(() => requests++)
  return {
    webContents: { ...page, isLoading: () => false, once: events.once.bind(events) },
    isDestroyed: () => false,
    isFocused: () => state.focused ?? false,
    isMinimized: () => false,
    restore() {},
    show() {},
    focus() {},
    loaded: () => events.emit('did-finish-load'),
    requests: () => requests,
  }
}

test('the app opens where the person works, else in a new window once its page is there', () => {
  const { ipcMain, openPage } = fakeIpc()
  const [other, focused, fresh] = [{}, { focused: true }, {}].map(state => appWindow(openPage, state))
  const open = [other!, focused!]
  const request = createDivuved99Request({
    bridge: createMainBridge(ipcMain),
    windows: { mainAppWindows: () => open, createWindow: () => fresh! },
  })
  request()
  open.length = 0
  request()
  const requests = () => [other, focused, fresh].map(window => window!.requests())
  expect(requests()).toEqual([0, 1, 0])
  fresh!.loaded()
  expect(requests()).toEqual([0, 1, 1])
})
