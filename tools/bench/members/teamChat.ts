import { join } from 'node:path'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'
import { writeMember } from './largeTeam'

const rounds = 5

/** Measures the time from the view's first paint until the teammates are in the sidebar. */
export const measure: Measure = screen =>
  withHome(async home => {
    const path = join(home, 'garden')
    writeTree(home, {
      '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path }]),
    })
    for (let number = 0; number < 100; number++) writeMember(path, `member-${number}`)
    const runs: number[] = []
    for (let round = 0; round < rounds; round++) {
      const { page, stop } = await startApplication(home, screen, { env: { TARQUEN_START_VIEW: '' } })
      const wait = page.evaluate<number>(`(async () => {
        while (!document.querySelector('[data-member="member-0"]')) await new Promise(requestAnimationFrame)
        const painted = performance.getEntriesByName('team-chat:first-paint')[0]
        return painted ? performance.now() - painted.startTime : 0
      })()`)
      runs.push(await wait.finally(stop))
    }
    return [{ name: 'Team chat with 100 teammates, after its first paint', unit: 'ms', runs, aim: 300 }]
  })
