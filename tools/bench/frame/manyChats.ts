import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Message, Project } from '../../../src/types'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const projects = 200
const chatsEach = 50

/** Measures what a person notices with 200 projects and 10,000 chats. */
export const measure: Measure = screen =>
  withHome(async home => {
    writeProjects(home)
    const { page, stop } = await startApplication(home, screen)
    const inPage = <Result>(work: () => Promise<Result>) =>
      page.evaluate<Result>(`(() => { const frame = ${frame}; return (${work})() })()`)
    try {
      const { searches, waits } = await inPage(search)
      await inPage(unfoldAll)
      return [
        { name: 'Search among 10,000 chats', unit: 'ms', runs: searches, aim: 300 },
        { name: 'Longest wait for the main process', unit: 'ms', runs: [Math.max(...waits)], aim: 50 },
        { name: 'One frame of scrolling the sidebar', unit: 'ms', runs: await inPage(scroll), aim: 17 },
        { name: 'Switching chats', unit: 'ms', runs: await inPage(switchChats), aim: 50 },
      ]
    } finally {
      await stop()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
declare const tarquen: import('../../../bridge/page').Bridge
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any
declare const requestAnimationFrame: (then: () => void) => void

function frame() {
  return new Promise<void>(resolve => requestAnimationFrame(resolve))
}

/**
 * Times searches, of which the first one reads every chat. During all of them, it also times a request that costs
 * nothing.
 */
async function search() {
  const timeOf = async (work: Promise<unknown>) => {
    const start = performance.now()
    await work
    return performance.now() - start
  }
  await tarquen.searchChats({ query: '' })
  const [searches, waits]: [number[], number[]] = [[], []]
  const asking = (async () => {
    for (; searches.length < 8; await frame()) waits.push(await timeOf(tarquen.getChatWindowState({})))
  })()
  while (searches.length < 8) searches.push(await timeOf(tarquen.searchChats({ query: 'engines wri' })))
  await asking
  return { searches: searches.slice(1), waits }
}

async function unfoldAll() {
  const list = document.querySelector('.frame-tree .ui-list-scroller')
  for (let idle = 0; idle < 30; idle++) {
    const buttons = [...list.querySelectorAll('button')].filter(
      ({ title, textContent }) => title === 'Show threads' || textContent === 'Show more',
    )
    for (const button of buttons) button.click()
    const isBusy = buttons.length > 0 || list.textContent.includes('Loading…')
    const before = list.scrollTop
    if (!isBusy) list.scrollTop += list.clientHeight
    if (isBusy || list.scrollTop > before) idle = 0
    await frame()
  }
  if (list.scrollHeight < 10_000 * 28) throw new Error('Not all chats are in the list.')
}

async function scroll() {
  const list = document.querySelector('.frame-tree .ui-list-scroller')
  const frames: number[] = []
  for (let last = performance.now(); frames.length < 240; last += frames.at(-1)!) {
    list.scrollTop -= 60
    await frame()
    frames.push(performance.now() - last)
  }
  return frames
}

/** Measures the time from the click to the frame that shows the other chat's messages. */
async function switchChats() {
  const runs: number[] = []
  for (const row of [...document.querySelectorAll('[data-thread-id]')].slice(0, 20)) {
    const start = performance.now()
    row.click()
    do await frame()
    while (!document.querySelector('main').textContent.includes(`${row.dataset.threadId}:`))
    runs.push(performance.now() - start)
  }
  return runs
}

function writeProjects(home: string) {
  const list = Array.from({ length: projects }, (_, number): Project => {
    const id = `p${number}`
    const folder = join(home, '.tarquen/threads', id)
    for (const path of [folder, join(home, id)]) mkdirSync(path, { recursive: true })
    for (let chat = 0; chat < chatsEach; chat++) writeChat(folder, id, `${id}_t${chat}`)
    return { id, kind: 'local', name: `Project ${number}`, path: join(home, id), addedAt: 1 }
  })
  writeFileSync(join(home, '.tarquen/projects.json'), JSON.stringify(list))
}

function writeChat(folder: string, projectId: string, id: string) {
  const text = `${id}: ${'What it says here is as long as people and engines write. '.repeat(7)}`
  const messages = [0, 1, 2, 3].map(
    (at): Message => ({ id: `m${at}`, role: at % 2 ? 'assistant' : 'user', text, createdAt: at }),
  )
  const thread = { id, projectId, title: `Chat ${id}`, createdAt: 1, updatedAt: 1, messages }
  writeFileSync(join(folder, `${id}.json`), JSON.stringify(thread))
}
