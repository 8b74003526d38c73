import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { FEED_FILE, feedCard } from '../../../test/fakes/nuvro/feedFile'
import { root } from '../../root.mjs'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const cards = Array.from({ length: 1000 }, (_, at) =>
  feedCard(`c${at}`, { why: 'The beans get more water than they need. '.repeat(at % 7) }),
)

export const measure: Measure = screen =>
  withHome(async home => {
    const path = join(home, 'garden')
    write(join(home, '.tarquen/projects.json'), [
      { id: 'garden', kind: 'local', name: 'Garden', path, addedAt: 1 },
    ])
    write(join(path, 'nuvro/team/ava/MEMBER.md'), 'Ava')
    write(join(path, FEED_FILE), { cards })
    const env = { NUVRO_CLI_BIN: join(root, 'test/fakes/nuvro/nuvro.js'), FAKE_NUVRO: home }
    const { page, stop } = await startApplication(home, screen, { env })
    const inPage = <Result>(work: () => Promise<Result>) =>
      page.evaluate<Result>(`(() => { const frame = ${frame}; return (${work})() })()`)
    try {
      await inPage(open)
      write(join(path, FEED_FILE), { cards: cards.with(0, { ...cards[0]!, title: 'Changed' }) })
      return [
        {
          name: 'Unchanged cards that a refresh draws again',
          unit: '%',
          runs: await inPage(redrawn),
          aim: 0,
        },
        { name: 'One frame of scrolling 1,000 cards', unit: 'ms', runs: await inPage(scroll), aim: 17 },
        { name: 'From a key to the decision on the page', unit: 'ms', runs: await inPage(decide), aim: 17 },
      ]
    } finally {
      await stop()
    }
  })

function write(file: string, content: unknown): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(content))
}

// The code below runs in the page, and can't use anything else in this file.
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any
declare const KeyboardEvent: new (type: string, init: object) => object
declare const requestAnimationFrame: (then: () => void) => void

function frame() {
  return new Promise<void>(resolve => requestAnimationFrame(resolve))
}

/** Opens the feed and loads all its pages. */
async function open() {
  while (!document.querySelector('[aria-label="Message"]')) await frame()
  document.querySelector('[data-feed-launcher]').click()
  while (!document.querySelector('#card-c999')) {
    document.querySelector('.feed-scroller')?.scrollBy(0, 5000)
    await frame()
  }
  document.querySelector('.feed-scroller').scrollTop = 0
  while (!document.querySelector('#card-c0')) await frame()
}

/**
 * Returns the share of cards that were drawn again. React stores on each element the props with which it last drew it.
 */
async function redrawn() {
  const others = [...document.querySelectorAll('.feed-card')].slice(1)
  const key = Object.keys(others[0]).find(name => name.startsWith('__reactProps'))!
  const before = others.map(card => card[key])
  while (!document.querySelector('[aria-label="Changed"]')) await frame()
  return [(100 * others.filter((card, at) => card[key] !== before[at]).length) / others.length]
}

async function scroll() {
  const list = document.querySelector('.feed-scroller')
  const frames: number[] = []
  for (let last = performance.now(); frames.length < 240; last += frames.at(-1)!) {
    list.scrollTop += 80
    await frame()
    frames.push(performance.now() - last)
  }
  return frames
}

async function decide() {
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const runs: number[] = []
  press('j')
  while (runs.length < 7) {
    await frame()
    const start = performance.now()
    press('a')
    // React draws in a microtask.
    await null
    while (!document.querySelector(`#card-c${runs.length}[data-decided]`)) await frame()
    runs.push(performance.now() - start)
  }
  return runs
}
