import { expect, test, vi } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import type { TeamHubRun } from '../../../lib/teamHub/model'
import { runActionsOf } from './runActions'

test('a mission that another window has started can be stopped from here once waking it has told so', async () => {
  const stopMission = vi.fn(async () => ({ ok: true }))
  const window = teamWindow({
    onMissionEvent: () => () => {},
    readTaskProjection: async () => ({}) as never,
    runMission: async () => ({ ok: false, code: 'already_running', runId: 'first' }),
    stopMission,
  })
  const { runMission, stopRun } = runActionsOf(window as never)
  const run = { id: 'mission:frost', projectId: 'p', title: 'Frost' } as TeamHubRun
  await runMission(run, {})
  await stopRun(run)
  expect(stopMission).toHaveBeenCalledWith('first')
})
