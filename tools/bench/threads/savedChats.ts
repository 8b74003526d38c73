import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Message, Thread } from '../../../src/types'
import type { Measure } from '../measurement'
import type { MeasuredPage } from '../page'
import { startApplication, withHome } from '../running'

const starts = 6
const rounds = 15
const chats = 10_000

/** Measures how long a person waits in a project with 10,000 chats, one of them a megabyte long. */
export const measure: Measure = screen =>
  withHome(async home => {
    writeChats(join(home, '.tarquen/threads/p1'))
    const screenfuls: number[] = []
    const firstLists: number[] = []
    for (let start = 0; start < starts; start++) {
      const { page, stop } = await startApplication(home, screen)
      screenfuls.push(...(await timesOf(page, "tarquen.listThreads('p1', 'latest')", 1)))
      firstLists.push(...(await timesOf(page, "tarquen.listThreads('p1')", 1)))
      await stop()
    }
    const { page, stop } = await startApplication(home, screen)
    const lists = await timesOf(page, "tarquen.listThreads('p1')")
    const loads = await timesOf(page, "tarquen.loadThread('p1', 'long')")
    await page.evaluate("tarquen.loadThread('p1', 'long').then(thread => { window.thread = thread })")
    const saves = await timesOf(page, 'tarquen.saveThread(thread)')
    await stop()
    return [
      // The first start isn't counted, because it makes the index.
      { name: 'First screenful of 10,000 chats', unit: 'ms', runs: screenfuls.slice(1), aim: 50 },
      { name: 'All of them, meanwhile', unit: 'ms', runs: firstLists.slice(1), aim: 250 },
      { name: 'The same again', unit: 'ms', runs: lists, aim: 30 },
      { name: 'Opening a chat of a megabyte', unit: 'ms', runs: loads, aim: 40 },
      { name: 'Saving it', unit: 'ms', runs: saves, aim: 80 },
    ]
  })

const timesOf = (page: MeasuredPage, call: string, times = rounds) =>
  page.evaluate<number[]>(`(async () => {
    const runs = []
    for (let run = 0; run < ${times}; run++) {
      const start = performance.now()
      await ${call}
      runs.push(performance.now() - start)
    }
    return runs
  })()`)

function writeChats(folder: string) {
  mkdirSync(folder, { recursive: true })
  for (let number = 0; number < chats; number++) write(folder, `t${number}`, 4)
  write(folder, 'long', 2000)
}

function write(folder: string, id: string, count: number) {
  const messages = Array.from(
    { length: count },
    (_, index): Message => ({
      id: `${id}_${index}`,
      role: index % 2 ? 'assistant' : 'user',
      text: 'What it says here is as long as people and engines write. '.repeat(7),
      createdAt: index,
    }),
  )
  const thread: Thread = { id, projectId: 'p1', title: `Chat ${id}`, createdAt: 1, updatedAt: 1, messages }
  writeFileSync(join(folder, `${id}.json`), JSON.stringify(thread))
}
