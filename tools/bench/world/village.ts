import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/** Holds a key down, so that every frame is drawn anew, and returns how long each frame took. */
const WALK = `(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  const found = async selector => {
    while (!document.querySelector(selector)) await frame()
    return document.querySelector(selector)
  }
  ;(await found('[data-sidebar-nav="world"]')).click()
  await found('.world-pages')
  ;(await found('.world-canvas')).dispatchEvent(new KeyboardEvent('keydown', { key: 's' }))
  const frames = []
  for (let last = performance.now(); frames.length < 240; last += frames.at(-1)) {
    await frame()
    frames.push(performance.now() - last)
  }
  return frames
})()`

export const measure: Measure = screen =>
  withHome(async home => {
    const write = (file: string, text: string) => {
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, text)
    }
    const projects = Array.from({ length: 20 }, (_, at) => ({
      id: `v${at}`,
      kind: 'local',
      name: `Village ${at}`,
      path: join(home, `v${at}`),
      addedAt: 1,
    }))
    write(join(home, '.tarquen/projects.json'), JSON.stringify(projects))
    for (const { path } of projects) write(join(path, 'README.md'), 'A village')
    for (let at = 0; at < 100; at++) write(join(home, `v0/nuvro/team/m${at}/MEMBER.md`), 'A teammate')
    const { page, stop } = await startApplication(home, screen, { env: { TARQUEN_START_VIEW: '' } })
    try {
      const runs = await page.evaluate<number[]>(WALK)
      return [{ name: 'One frame of walking, with 20 villages and 100 teammates', unit: 'ms', runs, aim: 17 }]
    } finally {
      await stop()
    }
  })
