import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { TEAM_NOT_TRUSTED } from '../../lib/security/folderTrust/folderTrust'
import { type FixRunsNeeds, fixRunsFeature } from './fixRuns'

test('no fix runs in a project that isn’t trusted', async () => {
  const { bridge, tarquen } = fakeBridge()
  const start = vi.fn()
  const needs: Partial<FixRunsNeeds> = {
    bridge,
    isTrustedSender: () => true,
    isInternalBuild: async () => true,
    safeProjectPathAsync: async path => path,
    mayTeamWork: async () => false,
    runtime: { start } as never,
  }
  fixRunsFeature(needs as FixRunsNeeds)
  const problem = { sourceThreadId: 't', problem: 'It crashes', projectPath: '/garden' }
  const answer = await tarquen.startProblemLoop({ ...problem, target: 'project' })
  expect(answer).toMatchObject({ error: TEAM_NOT_TRUSTED })
  expect(start).not.toHaveBeenCalled()
})
