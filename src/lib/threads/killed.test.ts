import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { savedChat } from '../../../test/support/savedChat'
import { buildSavingProcess, saveUntilKilled } from '../../../test/support/saveUntilKilled'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createThreadStore } from './threadStore'

const rounds = Number(process.env.ROUNDS ?? 5)
const ids = ['t1', 't2', 't3', 't4']

test('a process that is killed while it saves leaves every chat whole', {
  timeout: rounds * 120_000,
}, async () => {
  await buildSavingProcess()
  const dataFolder = temporaryFolder()
  const dir = join(dataFolder, 'threads/p1')
  let [saves, cutOff] = [0, 0]
  for (let round = 0; round < rounds; round++) {
    const end = await saveUntilKilled(dataFolder, ids)
    cutOff += end.cutOff
    const chats = readdirSync(dir).filter(name => name.endsWith('.json'))
    for (const file of chats) {
      const thread = JSON.parse(readFileSync(join(dir, file), 'utf8'))
      expect(thread).toEqual(savedChat(thread.id, thread.updatedAt))
      expect(thread.updatedAt).toBeGreaterThanOrEqual(end.saved.get(thread.id) ?? 0)
      saves = Math.max(saves, thread.updatedAt)
    }
  }
  const store = createThreadStore({ dataFolder, ...createFileQueue() })
  const list = await store.listThreadsAsync('p1')
  for (const { id, title } of list) expect((await store.readThreadAsync('p1', id))?.title).toBe(title)
  expect(list).toHaveLength(readdirSync(dir).filter(name => name.endsWith('.json')).length)
  if (process.env.ROUNDS)
    console.log(`${rounds} kills, up to ${saves} saves of a chat, ${cutOff} writes cut off`)
})
