import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Message, Thread } from '../../src/types'
import type { Measure } from './measurement'
import { startApplication, withHome } from './running'

const rounds = 7
const chats = 10_000

/** What a person waits for in a project with 10,000 chats, one of them a megabyte long. */
export const savedChats: Measure = screen =>
  withHome(async home => {
    writeChats(join(home, '.tarquen/threads/p1'))
    const runs: Record<'first' | 'list' | 'open' | 'save', number[]> = {
      first: [],
      list: [],
      open: [],
      save: [],
    }
    for (let round = 0; round <= rounds; round++) {
      const { page, stop } = await startApplication(home, screen)
      const times = await page.evaluate<Record<string, number>>(`(async () => {
        const times = {}
        const time = async (name, work) => {
          const start = performance.now()
          const result = await work()
          times[name] = performance.now() - start
          return result
        }
        await time('first', () => tarquen.listThreads('p1'))
        await time('list', () => tarquen.listThreads('p1'))
        const thread = await time('open', () => tarquen.loadThread('p1', 'long'))
        await tarquen.saveThread(thread)
        await time('save', () => tarquen.saveThread(thread))
        return times
      })()`)
      await stop()
      // The first round makes the index.
      if (round > 0) for (const [name, ms] of Object.entries(times)) runs[name as keyof typeof runs].push(ms)
    }
    return [
      { name: 'First list of 10,000 chats', unit: 'ms', runs: runs.first, aim: 150 },
      { name: 'The next one', unit: 'ms', runs: runs.list, aim: 30 },
      { name: 'Opening a chat of a megabyte', unit: 'ms', runs: runs.open, aim: 40 },
      { name: 'Saving it', unit: 'ms', runs: runs.save, aim: 80 },
    ]
  })

function writeChats(folder: string) {
  mkdirSync(folder, { recursive: true })
  for (let number = 0; number < chats; number++) write(folder, `t${number}`, 4)
  write(folder, 'long', 2000)
}

function write(folder: string, id: string, count: number) {
  const messages = Array.from(
    { length: count },
    (_, place): Message => ({
      id: `${id}_${place}`,
      role: place % 2 ? 'assistant' : 'user',
      text: 'What it says here is as long as people and engines write. '.repeat(7),
      createdAt: place,
    }),
  )
  const thread: Thread = { id, projectId: 'p1', title: `Chat ${id}`, createdAt: 1, updatedAt: 1, messages }
  writeFileSync(join(folder, `${id}.json`), JSON.stringify(thread))
}
