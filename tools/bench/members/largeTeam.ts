import { join } from 'node:path'
import { memberContractMarkdown, memberMissionMarkdown } from '../../../src/lib/members/hiring/memberScaffold'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const rounds = 15

export const measure: Measure = async screen => {
  const [fresh, worked] = [await listTeam(screen, false), await listTeam(screen, true)]
  return [
    { name: 'Listing a team of 100 members', unit: 'ms', runs: fresh.lists, aim: 100 },
    { name: 'The same with their loop states', unit: 'ms', runs: worked.lists, aim: 300 },
    { name: 'Longest wait of another request meanwhile', unit: 'ms', runs: worked.waits, aim: 50 },
  ]
}

/**
 * Measures the time from the page's request to its answer. Requests sent meanwhile show how long the main process is
 * blocked.
 */
const listTeam = (screen: Parameters<Measure>[0], haveWorked: boolean) =>
  withHome(async home => {
    const path = join(home, 'garden')
    writeTree(home, {
      '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path }]),
    })
    const slugs = Array.from({ length: 100 }, (_, number) => `member-${number}`)
    for (const slug of slugs) {
      writeMember(path, slug)
      if (haveWorked) writeLoop(path, slug)
    }
    const { page, stop } = await startApplication(home, screen)
    return page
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
  })

export function writeMember(project: string, slug: string) {
  const text = 'What it says here is as long as people and engines write. '.repeat(4)
  const contract = { name: slug, role: 'Gardener', mission: text, scope: text, proof: text, stopRule: text }
  writeTree(join(project, 'nuvro/team', slug), {
    'MEMBER.md': memberContractMarkdown(contract, slug),
    'MISSION.md': memberMissionMarkdown(contract, slug),
    'now.md': `# Now\n\n- ${text}\n`,
  })
}

/** Writes ten wakes, of which the newest has to be found. */
function writeLoop(project: string, slug: string) {
  const wake = JSON.stringify({ decision: 'tick', reason: 'active_goal', created_at: '2026-01-01T08:00:00Z' })
  const wakes = Array.from({ length: 10 }, (_, day) => [`nuvro/runs/member-wake-${slug}-${day}.json`, wake])
  writeTree(project, {
    ...Object.fromEntries(wakes),
    [`.nuvro/state/member-loops/${slug}.latest.json`]: JSON.stringify({ status: 'completed' }),
    [`nuvro/team/${slug}/goals.json`]: JSON.stringify({ goals: [{ title: 'Water', status: 'active' }] }),
  })
}
