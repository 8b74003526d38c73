import { expect, test } from 'vitest'
import { gitProject } from '../../../../../test/support/gitProject'
import { aMission } from '../../../../../test/support/teamHub'
import { teamLoopAtWork } from '../../../../../test/support/teamLoopAtWork'
import { readRestingGoals } from './rests'
import { runPass } from './runPass'

test('a mission rests after its third failure in a row, unless the person asks for a pass', async () => {
  const { host, tool, commands } = teamLoopAtWork()
  const { root } = gitProject({ '.nuvro/state/missions.jsonl': JSON.stringify(aMission()) })
  let summary: Awaited<ReturnType<typeof runPass>> | undefined
  /** Whether each pass ran it. */
  async function passes(count: number, { letsRest = true } = {}) {
    const ran: boolean[] = []
    for (let pass = 0; pass < count; pass++) {
      const before = commands().length
      summary = await runPass(
        {
          ...{ projectPath: root, execute: true, autonomyConfirmed: true, limit: 1, letsRest },
          ...{ now: '2025-01-01T00:15:00Z', startedAt: Date.now(), budgetMs: 60_000 },
        },
        host,
      )
      ran.push(commands().length > before)
    }
    return ran
  }
  tool.answer({ 'mission run': { prints: { ok: true } } })
  expect(await passes(4), 'one that finds nothing to do keeps its own time').toEqual([true, true, true, true])
  tool.answer({ 'mission run': { prints: 'disk full', status: 1 } })
  expect(await passes(4)).toEqual([true, true, true, false])
  expect(summary?.failedActions, 'why it rests is still told').toMatchObject([{ missionId: 'm1' }])
  expect(await readRestingGoals(root), 'the hub shows it').toEqual({
    'Working toward: Mission: Ship notes': expect.any(Number),
  })
  expect(await passes(1, { letsRest: false })).toEqual([true])
})
