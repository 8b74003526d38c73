import { expect, onTestFinished, test } from 'vitest'
import { createFakeMain } from '../../../test/page/fakeMain'
import { createChats } from '../chat/model/createChats'
import { holdMessages } from './holdMessages'

test('a message that is still being prepared is stopped, and a reply that is under way goes on', async () => {
  const main = createFakeMain()
  const chats = createChats(main.openWindow(1))
  onTestFinished(chats.close)
  void chats.send('Water the beans', [], 'p', 'a')
  await expect.poll(() => main.turns).toHaveLength(1)
  void chats.send('Pay Rosa', [], 'p', 'b')
  holdMessages(chats)
  await expect.poll(() => main.turns.map(({ stoppedBy }) => stoppedBy)).toEqual([undefined, 'user'])
  for (const turn of main.turns) turn.end()
})
