import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { taskProjectionPath } from '../../../src/lib/tasks/projection/taskProjection'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const taskCount = 2000

export const measure: Measure = screen =>
  withHome(async home => {
    writeProject(home)
    const { page, stop } = await startApplication(home, screen)
    const inPage = <Result>(work: () => Promise<Result>) =>
      page.evaluate<Result>(`(() => { const frame = ${frame}; return (${work})() })()`)
    try {
      return [
        { name: 'Opening a board of 2,000 tasks', unit: 'ms', runs: await inPage(open), aim: 300 },
        { name: 'One frame of scrolling the board', unit: 'ms', runs: await inPage(scroll), aim: 17 },
      ]
    } finally {
      await stop()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any
declare const requestAnimationFrame: (then: () => void) => void

function frame() {
  return new Promise<void>(resolve => requestAnimationFrame(resolve))
}

async function open() {
  const link = (view: string) => document.querySelector(`[data-sidebar-nav="${view}"]`)
  // The window opens its first view only once it has read the projects.
  while (!document.querySelector('[aria-label="Message"]')) await frame()
  const runs: number[] = []
  while (runs.length < 5) {
    link('engines').click()
    while (document.querySelector('.tasks-view')) await frame()
    const start = performance.now()
    link('tasks').click()
    while (!document.querySelector('.tasks-row')) await frame()
    runs.push(performance.now() - start)
  }
  return runs
}

async function scroll() {
  const lane = document.querySelector('.tasks-lane .ui-list-scroller')
  const frames: number[] = []
  for (let last = performance.now(); frames.length < 240; last += frames.at(-1)!) {
    lane.scrollTop += 80
    await frame()
    frames.push(performance.now() - last)
  }
  return frames
}

function writeProject(home: string) {
  const path = join(home, 'garden')
  const tasks = Array.from({ length: taskCount }, (_, number) => ({
    id: `task-${number}`,
    display_id: `GAR-${number}`,
    title: `Weed row ${number}${', and the path beside it'.repeat(number % 4)}`,
    status: 'open',
    owner: number % 4 === 0 ? 'ada' : null,
    updated_at: Date.now() - number * 60_000,
  }))
  const files = {
    [taskProjectionPath(path)]: { schema: 'nuvro.task_projection.v1', tasks },
    [join(home, '.tarquen/projects.json')]: [
      { id: 'garden', kind: 'local', name: 'Garden', path, addedAt: 1 },
    ],
  }
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(content))
  }
}
