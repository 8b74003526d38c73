import { expect, test, vi } from 'vitest'
import { fakeBridge, fakeIpc } from '../test/support/fakeIpc'
import { createMainBridge } from './main'

test('a handler gets the payload and the page that asked, and its answer goes back', async () => {
  const { bridge, page, tarquen } = fakeBridge()
  bridge.handle('listThreads', ({ projectId }, message) => {
    expect([projectId, message.sender]).toEqual(['p1', page])
    return []
  })
  bridge.handle('interfaceSet', ([patch, options]) => {
    throw new Error(`${Object.keys(patch)} for ${options?.engine}`)
  })
  expect(await tarquen.listThreads('p1')).toEqual([])
  await expect(tarquen.interfaceSet({ radius: 4 }, { engine: 'codex' })).rejects.toThrow('radius for codex')
})

test('a handler that answers the wrong record does not compile', () => {
  const { bridge } = fakeBridge()
  // @ts-expect-error: copying answers whether it worked
  bridge.handle('copyText', () => 'copied')
  // @ts-expect-error: a list of chats is a list
  bridge.handle('listThreads', async () => ({ ok: true }))
  // @ts-expect-error: an answer that fails says so in a text
  bridge.handle('installUpdate', () => ({ ok: false, error: 7 }))
  // @ts-expect-error: a thread is asked for by its id
  bridge.handle('deleteThread', ({ threadID }) => Boolean(threadID))
  // @ts-expect-error: this event has a payload
  expect(() => bridge.push([], 'onDocChanged')).not.toThrow()
})

test('a member is answered once', () => {
  const { bridge } = fakeBridge()
  bridge.handle('copyText', () => true)
  expect(() => bridge.handle('copyText', () => true)).toThrow('"copyText" can\'t be registered')
  bridge.handle('getAppExperience', () => ({ ok: true, experience: null }))
  expect(() => bridge.handle('getDocAppExperience', () => ({ ok: true, experience: null }))).toThrow(
    '"getAppExperience" already answers on tarquen:app-experience',
  )
})

test('an event reaches the pages that are still there', () => {
  const { ipcMain, openPage } = fakeIpc()
  const bridge = createMainBridge(ipcMain)
  const [here, gone] = [openPage(), openPage()]
  const hear = vi.fn()
  for (const { tarquen } of [here, gone]) tarquen.onDocChanged(hear)
  const pages = new Set([{ ...gone.page, isDestroyed: () => true }, here.page])
  bridge.push(pages, 'onDocChanged', { path: '/a.md' })
  expect(hear.mock.calls).toEqual([[{ path: '/a.md' }]])
})

test('members of a late area wait for it, in the order in which they were asked', async () => {
  const { bridge, tarquen } = fakeBridge()
  const heard: string[] = []
  const loaded = new Promise(resolve => setImmediate(resolve)).then(() => {
    bridge.listen('abortChat', () => heard.push('stop'))
    bridge.handle('copyText', ({ text }) => heard.push(text) > 0)
  })
  bridge.awaitLateAreas({ load: () => loaded, tellChat: vi.fn() })

  const first = tarquen.copyText('first')
  tarquen.abortChat('r1')
  await loaded
  expect([await first, await tarquen.copyText('last')]).toEqual([true, true])
  expect(heard).toEqual(['first', 'stop', 'last'])
})

test('where an area has failed to start, no caller waits', async () => {
  const { bridge, page, tarquen } = fakeBridge()
  const tellChat = vi.fn()
  bridge.awaitLateAreas({ load: async () => {}, tellChat })

  tarquen.startCodexChat({ requestId: 'r1', threadId: 't1', message: 'Hello' })
  await expect(tarquen.listProjects()).rejects.toThrow('did not start. Restart Nuvro')
  expect(tellChat.mock.calls).toEqual([
    [
      page,
      { requestId: 'r1', threadId: 't1', type: 'error', error: expect.stringContaining('did not start') },
    ],
  ])
})
