import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { LONG_CHAT, OLD, RARE_WORD, writeHome, YOUNG } from '../homes'
import type { Measure, Measurement, Screen } from '../measurement'
import { startApplication, withHome } from '../running'

const starts = 3
const claude = fileURLToPath(new URL('../../../test/fakes/claude/claude.js', import.meta.url))

/** Measures what three years of daily use cost, compared with the home of somebody who has just begun. */
export const measure: Measure = async screen => {
  const [young, old] = [await daysIn(screen, YOUNG), await daysIn(screen, OLD)]
  const beside = (name: string, part: keyof Day): Measurement => ({
    name: `${name} after three years`,
    unit: 'ms',
    runs: old.map(day => day[part]),
    bare: { name: 'a young home', runs: young.map(day => day[part]) },
    aim: 1.5,
    unnoticed: 100,
  })
  return [
    beside('First list of chats', 'list'),
    {
      name: 'First search after a start, after three years',
      unit: 'ms',
      runs: old.map(({ search }) => search),
      aim: 1000,
    },
    beside('Window held up by a question in a long chat', 'question'),
    beside('Opening Team', 'team'),
    beside('Opening Tasks', 'tasks'),
    {
      name: 'Longest wait for the main process meanwhile',
      unit: 'ms',
      runs: old.map(({ wait }) => wait),
      aim: 100,
    },
  ]
}

type Day = Awaited<ReturnType<typeof useAll>>

const daysIn = (screen: Screen, use: typeof OLD) =>
  withHome(async home => {
    writeHome(home, use)
    const env = { TARQUEN_CLAUDE_BIN: claude, FAKE_CLAUDE: join(home, 'claude') }
    mkdirSync(env.FAKE_CLAUDE)
    const days: Day[] = []
    // The first start isn't counted, because it reads every chat.
    for (let start = 0; start <= starts; start++) {
      const { page, stop } = await startApplication(home, screen, { env })
      const names = JSON.stringify([RARE_WORD, LONG_CHAT, use.teammates])
      days.push(await page.evaluate<Day>(`(${useAll})(...${names})`).finally(stop))
    }
    return days.slice(1)
  })

// The code below runs in the page, and can't use anything else in this file.
declare const tarquen: import('../../../bridge/page').Bridge
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any
// biome-ignore lint/suspicious/noExplicitAny: as above
declare const HTMLTextAreaElement: any
// biome-ignore lint/suspicious/noExplicitAny: as above
declare const Event: any
declare const requestAnimationFrame: (then: () => void) => void

async function useAll(rareWord: string, longChat: string, teammates: number) {
  const frame = () => new Promise<void>(resolve => requestAnimationFrame(resolve))
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const timeOf = async (work: () => unknown) => {
    const start = performance.now()
    await work()
    return performance.now() - start
  }
  const seen = async (isThere: () => unknown) => {
    while (!isThere()) await frame()
  }

  const folded = () => document.querySelector('.frame-tree button[title="Show threads"]')
  const row = () => document.querySelector(`[data-thread-id="${longChat}"]`)
  await seen(() => row() || folded())
  const list = await timeOf(() => {
    folded()?.click()
    return seen(row)
  })
  const search = await timeOf(async () => {
    const { results } = await tarquen.searchChats({ query: rareWord })
    if (results.length !== 1) throw new Error('The search has not found the chat.')
  })

  let [isAtWork, wait, pageLate] = [true, 0, 0]
  const watchingPage = (async () => {
    while (isAtWork) pageLate += Math.max(0, (await timeOf(() => pause(5))) - 10)
  })()
  const asking = (async () => {
    while (isAtWork) {
      const lateBefore = pageLate
      const length = await timeOf(() => tarquen.getChatWindowState({}))
      await pause(0)
      // While the page itself is busy, it can't receive an answer.
      wait = Math.max(wait, length - (pageLate - lateBefore))
      await pause(20)
    }
  })()

  row().click()
  await seen(() => document.querySelector('main').textContent.includes('people and engines'))
  await pause(2000)
  const box = document.querySelector('[aria-label="Message"]')
  Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(box, 'Hello')
  box.dispatchEvent(new Event('input', { bubbles: true }))
  await frame()
  document.querySelector('[aria-label="Send"]').click()
  let question = 0
  for (const end = performance.now() + 6000; performance.now() < end; ) {
    const length = await timeOf(frame)
    if (length > 50) question += length
  }

  // Both views are normally switched off and have no link, so the page's own workbench opens them.
  const root = document.getElementById('root')
  let node = root[Object.keys(root).find(key => key.startsWith('__reactContainer'))!].stateNode.current
  while (!node.memoizedProps?.value?.bridge) node = node.child
  const { navigation } = node.memoizedProps.value
  const open = (mainView: string, rows: string, count: number) =>
    timeOf(async () => {
      navigation.go({ mainView })
      await seen(() => document.querySelectorAll(rows).length >= count)
    })
  const team = await open('teamHub', '[data-team-hub-sim-row]', teammates)
  const tasks = await open('tasks', '.tasks-row', 1)
  isAtWork = false
  await Promise.all([asking, watchingPage])
  return { list, search, question: Math.max(question, 1), team, tasks, wait }
}
