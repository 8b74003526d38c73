import { expect, onTestFinished, test, vi } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { aMember } from '../../../../test/support/teamHub'
import { readArchivedOrchestratorRuns } from './archivedRuns'
import { type ProjectSignals, pollTeamHubSignals } from './signals'
import { activeRosterFailed } from './teamPanel'

test('views share one read of a roster; one for a project that has moved is dropped, and a failure keeps the last', async () => {
  const listProjectTeam = vi.fn(async () => [aMember('ada')])
  const { panel, project } = teamWindow({ listProjectTeam })
  const moved = panel.loadProjectTeam('p')
  project.path = '/elsewhere'
  await moved
  expect(panel.state.getState().teamByProject).toEqual({})

  await Promise.all([panel.loadProjectTeam('p'), panel.loadProjectTeam('p')])
  expect(listProjectTeam).toHaveBeenCalledTimes(2)
  listProjectTeam.mockRejectedValue(new Error('gone'))
  await expect(panel.loadProjectTeam('p')).rejects.toThrow('gone')
  const state = panel.state.getState()
  expect([
    state.teamByProject.p?.length,
    state.rosterFailedByProject.p,
    activeRosterFailed(state, 'p'),
  ]).toEqual([1, true, false])
})

test('the hub asks nothing while hidden and once on return, and a failure leaves a record', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' as DocumentVisibilityState })
  const listReviewInboxItems = vi.fn().mockRejectedValue(new Error('Unreadable'))
  const kept: ProjectSignals[] = []
  const { bridge } = teamWindow({ listReviewInboxItems })
  const keep = (news: ProjectSignals) => news.reviewInbox && kept.push(news)
  const stop = pollTeamHubSignals(bridge, '/garden', keep, page)
  await vi.advanceTimersByTimeAsync(600_000)
  page.visibilityState = 'visible'
  page.dispatchEvent(new Event('visibilitychange'))
  stop()
  await vi.advanceTimersByTimeAsync(600_000)
  expect(listReviewInboxItems).toHaveBeenCalledTimes(2)
  expect(kept).toMatchObject([{ reviewInbox: { error: 'Unreadable', items: [] } }])
})

test.each([
  ['{"p":["a","a","","b"],"q":[]}', { p: ['a', 'b'] }],
  ['[["a"]]', {}],
  ['{', {}],
])('cleared runs stored as %s', (stored, read) =>
  expect(readArchivedOrchestratorRuns({ read: () => stored } as never)).toEqual(read),
)
