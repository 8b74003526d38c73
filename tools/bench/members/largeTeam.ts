import { join } from 'node:path'
import { memberContractMarkdown, memberMissionMarkdown } from '../../../src/lib/members/hiring/memberScaffold'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const rounds = 15

/** From the page's question to its answer. Requests sent meanwhile show how long the main process is held. */
export const measure: Measure = screen =>
  withHome(async home => {
    const path = join(home, 'garden')
    writeTree(home, {
      '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path }]),
    })
    for (let number = 0; number < 100; number++) writeMember(path, `member-${number}`)
    const { page, stop } = await startApplication(home, screen)
    const { lists, waits } = await page
      .evaluate<{ lists: number[]; waits: number[] }>(`(async () => {
        const list = () => tarquen.listProjectTeam(${JSON.stringify(path)}, true)
        const timeOf = async work => {
          const start = performance.now()
          await work()
          return performance.now() - start
        }
        if ((await list()).length !== 100) throw new Error('The team is not whole.')
        const [lists, waits] = [[], []]
        for (let round = 0; round < ${rounds}; round++) {
          lists.push(await timeOf(list))
          let [isListed, longest] = [false, 0]
          list().finally(() => (isListed = true))
          while (!isListed) longest = Math.max(longest, await timeOf(tarquen.listTeamMembers))
          waits.push(longest)
        }
        return { lists, waits }
      })()`)
      .finally(stop)
    return [
      { name: 'Listing a team of 100 members', unit: 'ms', runs: lists, aim: 100 },
      { name: 'Longest wait of another request meanwhile', unit: 'ms', runs: waits, aim: 50 },
    ]
  })

function writeMember(project: string, slug: string) {
  const text = 'What it says here is as long as people and engines write. '.repeat(4)
  const contract = { name: slug, role: 'Gardener', mission: text, scope: text, proof: text, stopRule: text }
  writeTree(join(project, 'nuvro/team', slug), {
    'MEMBER.md': memberContractMarkdown(contract, slug),
    'MISSION.md': memberMissionMarkdown(contract, slug),
    'now.md': `# Now\n\n- ${text}\n`,
  })
}
