import { expect, test, vi } from 'vitest'
import { createMainBridge } from '../../../bridge/main'
import { fakeIpc } from '../../../test/support/fakeIpc'
import { createShownChats } from '../../lib/chat/ownership/shownChats'
import { createWindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import { chatWindowsFeature } from './chatWindows'

test('every window hears who may change a chat, and a chat is free when no pane of its editor shows it', async () => {
  const { ipcMain, openPage } = fakeIpc()
  const [one, two] = [openPage(), openPage()]
  const ownership = createWindowChatOwnership({ changed: threadId => tellWindows(threadId) })
  const { tellWindows } = chatWindowsFeature({
    bridge: createMainBridge(ipcMain),
    isTrustedSender: () => true,
    ownership,
    shownChats: createShownChats(),
    mainAppWindows: () => [one, two].map(({ page }) => ({ webContents: page, isDestroyed: () => false })),
  })
  const [heardByOne, heardByTwo] = [vi.fn(), vi.fn()]
  one.tarquen.onChatWindowState(heardByOne)
  two.tarquen.onChatWindowState(heardByTwo)

  await one.tarquen.getChatWindowState({ threadId: 't1', resume: true })
  await one.tarquen.getChatWindowState({ threadId: 't1', resume: true, pane: 'split' })
  ownership.claim(one.page.id, 'r1', 't1')
  expect(heardByOne).toHaveBeenLastCalledWith(expect.objectContaining({ editable: true, owned: true }))
  expect(heardByTwo).toHaveBeenLastCalledWith(expect.objectContaining({ editable: false, active: true }))
  ownership.finish('r1')

  expect(await one.tarquen.releaseChatWindow({ threadId: 't1' })).toBe(false)
  expect(await two.tarquen.getChatWindowState({ threadId: 't1' })).toMatchObject({ editable: false })
  expect(await one.tarquen.releaseChatWindow({ threadId: 't1', pane: 'split' })).toBe(true)
  expect(heardByTwo).toHaveBeenLastCalledWith(
    expect.objectContaining({ editable: true, ownerWindowId: null }),
  )
})
