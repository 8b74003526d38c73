import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { nuvroCliAtWork } from '../../../test/support/nuvroCliAtWork'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../test/support/trustedFolder'
import { createStartWork } from '../../lib/members/startWork'
import { TEAM_NOT_TRUSTED } from '../../lib/security/folderTrust/folderTrust'
import type { MissionBlocks } from '../../lib/tasks/missions/block/missionBlocks'
import { createMissionRuns } from '../../lib/tasks/missions/missionRuns'
import type { MissionEvent } from '../../types'
import { missionsFeature } from './missions'

function withMissions({ isConfirmed = true, isTrusted = true, mayStart = true } = {}) {
  const home = temporaryFolder()
  const [root, other] = [join(home, 'garden'), join(home, 'orchard')]
  const lines = ['fails', 'errs', 'sleeps', 'rambles', '--yes'].map(id =>
    JSON.stringify({ schema: 'nuvro.mission.v1', id, objective: id }),
  )
  for (const folder of [root, other]) writeTree(folder, { '.nuvro/state/missions.jsonl': lines.join('\n') })
  const { bridge, tarquen } = fakeBridge()
  const folderTrust = { ...trustedFolder, mayStartTeam: async () => mayStart }
  const { tool, nuvroCli } = nuvroCliAtWork(home, folderTrust)
  const startWork = createStartWork({ isLocked: () => false, folderTrust })
  const noteMissionRunExit = vi.fn(async () => {})
  const activeMissionRuns = new Map()
  onTestFinished(() => {
    for (const { child } of activeMissionRuns.values()) child.kill()
  })
  missionsFeature({
    bridge,
    isTrustedSender: () => isTrusted,
    hasAutonomyPolicyConfirmation: () => isConfirmed,
    safeProjectPathAsync: async path => [root, other].find(known => known === path) ?? null,
    runs: createMissionRuns({ startWork, nuvroCli, activeMissionRuns, noteMissionRunExit }),
    blocks: {} as MissionBlocks,
    logTelemetry() {},
  })
  const events: MissionEvent[] = []
  const ended = new Promise<string[]>(resolve =>
    tarquen.onMissionEvent(event => {
      events.push(event)
      if (event.type === 'exit') resolve(events.map(({ type, line }) => `${type}: ${line}`))
    }),
  )
  return { tarquen, root, other, tool, noteMissionRunExit, ended }
}

test('a run tells its window what the tool prints and how it has ended', async () => {
  const { tarquen, root, tool, ended, noteMissionRunExit } = withMissions()
  await tarquen.runMission(root, 'fails', { maxWallSeconds: 3600, cadence: ' 15 M ', label: 'Ada' })
  expect(await ended).toEqual([
    'started: Started mission fails for Ada.',
    'stderr: the verifier could not be started',
    'exit: Mission fails exited with code 2.',
  ])
  expect(tool.calls()[0]?.args.join(' ')).toBe(
    'mission run fails --max-ticks 4 --max-wall 3600 --cadence 15M --json',
  )
  expect(noteMissionRunExit).toHaveBeenCalledWith({
    missionId: 'fails',
    code: 2,
    signal: null,
    failure: null,
  })
})

test('a mission whose tick failed is not told as finished', async () => {
  const { tarquen, root, ended, noteMissionRunExit } = withMissions()
  await tarquen.runMission(root, 'errs')
  await ended
  const failure = 'the verifier did not pass'
  expect(noteMissionRunExit).toHaveBeenCalledWith({ missionId: 'errs', code: 0, signal: null, failure })
})

test('an endless line is cut, whole characters stay whole, and the last line needs no break', async () => {
  const { tarquen, root, ended } = withMissions()
  await tarquen.runMission(root, 'rambles')
  expect((await ended).slice(1, -1)).toEqual([`stdout: ${'€'.repeat(6000)}...`, 'stdout: the end'])
})

test('a mission runs once at a time, in whatever project, until it is stopped', async () => {
  const { tarquen, root, other, ended } = withMissions()
  const answers = await Promise.all([root, other].map(path => tarquen.runMission(path, 'sleeps')))
  const { runId = '' } = answers.find(({ ok }) => ok) ?? {}
  expect(answers.find(({ ok }) => !ok)).toMatchObject({ code: 'already_running', runId })
  expect(await tarquen.stopMission(runId)).toEqual({ ok: true })
  expect((await ended).at(-1)).toBe('exit: Mission sleeps exited by SIGTERM.')
  expect(await tarquen.stopMission(runId)).toEqual({ ok: false, error: 'mission run not found' })
})

test.each([
  [{ isTrusted: false }, 'fails', 'untrusted sender'],
  [{ isConfirmed: false }, 'fails', 'confirm autonomy policy required'],
  [{ mayStart: false }, 'fails', TEAM_NOT_TRUSTED],
  [{}, 'other', 'mission not found'],
  [{}, '--yes', 'mission id cannot start with -'],
])('nothing starts with %j for "%s"', async (window, missionId, error) => {
  const { tarquen, root } = withMissions(window)
  expect(await tarquen.runMission(root, missionId)).toMatchObject({ ok: false, error })
})
