import { join } from 'node:path'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const MEMBERS = 100

export const measure: Measure = screen =>
  withHome(async home => {
    const path = join(home, 'garden')
    const members = Array.from({ length: MEMBERS }, (_, number) => [
      `garden/nuvro/team/member-${number}/MEMBER.md`,
      `---\nname: Member ${number}\nrole: Gardener\n---\n`,
    ])
    writeTree(home, {
      '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path }]),
      ...Object.fromEntries(members),
    })
    const { page, stop } = await startApplication(home, screen)
    const [first = 0, ...later] = await page.evaluate<number[]>(OPENINGS).finally(stop)
    return [
      { name: 'Opening the hub of 100 teammates for the first time', unit: 'ms', runs: [first], aim: 300 },
      { name: 'Coming back to it', unit: 'ms', runs: later, aim: 100 },
    ]
  })

/**
 * Measures the time from opening the hub until all rows are painted. The hub is normally switched off and has no link,
 * so the page's own workbench opens it.
 */
const OPENINGS = `(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  const rows = () => document.querySelectorAll('[data-team-hub-sim-row]').length
  while (!document.querySelector('.frame')) await frame()
  const root = document.getElementById('root')
  let node = root[Object.keys(root).find(key => key.startsWith('__reactContainer'))].stateNode.current
  while (!node.memoizedProps?.value?.bridge) node = node.child
  const { navigation } = node.memoizedProps.value
  const times = []
  for (let round = 0; round < 8; round++) {
    await new Promise(resolve => setTimeout(resolve, 1000))
    const start = performance.now()
    navigation.go({ mainView: 'teamHub' })
    while (rows() < ${MEMBERS}) await frame()
    await frame()
    times.push(performance.now() - start)
    navigation.go({ mainView: 'chat' })
  }
  return times
})()`
