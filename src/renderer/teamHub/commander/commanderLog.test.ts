import { expect, onTestFinished, test } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { createCommanderLog } from './commanderLog'

test('what two windows say at the same moment stays in the chat', async () => {
  const stored = new Map<string, string>()
  function openWindow() {
    const otherWindows = new BroadcastChannel('commanderLog.test')
    onTestFinished(() => otherWindows.close())
    const storage = {
      read: (key: string) => stored.get(key) ?? null,
      write: (key: string, value: string) => void stored.set(key, value),
    }
    return createCommanderLog({ bridge: {} as Bridge, storage, otherWindows })
  }
  const [one, two] = [openWindow(), openWindow()]
  one.add('p', 'user', 'stop')
  two.add('p', 'assistant', 'The work stopped before finishing.')
  const counts = () => [one, two, openWindow()].map(({ messagesOf }) => messagesOf('p').length)
  await expect.poll(counts).toEqual([2, 2, 2])
  two.drop('p', two.messagesOf('p')[0]!)
  await expect.poll(counts).toEqual([1, 1, 1])
})
