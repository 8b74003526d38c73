import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { loopControlAtWork } from '../../../test/support/loopControlAtWork'
import { createActionTickets } from '../../lib/security/actionTickets'
import { createConfirmations } from '../../lib/security/confirmations'
import type { AutonomyPolicyScope } from '../../types'
import { commanderSupervisorFeature } from './commanderSupervisor'
import { createProjectRequest } from './projectRequest'
import { teamActivityFeature } from './teamActivity'
import { teamLoopFeature } from './teamLoop'

function atWork() {
  const loop = loopControlAtWork({ env: fakeMac().env })
  const { projectPath, home, files, boundedRuns, durationRuns, pauseSwitch } = loop
  const { bridge, tarquen } = fakeBridge()
  const tickets = createActionTickets()
  const [isTrustedSender, logTelemetry] = [vi.fn(() => true), vi.fn()]
  const inProject = createProjectRequest({
    isTrustedSender,
    hasAutonomyPolicyConfirmation: createConfirmations(tickets).hasAutonomyPolicyConfirmation,
    safeProjectPathAsync: async path => (path === projectPath ? path : null),
  })
  teamLoopFeature({
    bridge,
    inProject,
    pauseSwitch,
    boundedRuns,
    durationRuns,
    trustForTeam: loop.isTrusted,
  })
  teamActivityFeature({ bridge, inProject, home, logTelemetry })
  commanderSupervisorFeature({ bridge, inProject, files })

  function confirmed(scope: AutonomyPolicyScope) {
    const { ticket, issuedAt } = tickets.issueActionIntentTicket({ kind: 'autonomy-policy', scope }) as {
      ticket: string
      issuedAt: number
    }
    const confirmAutonomyPolicy = {
      confirmed: true,
      source: 'renderer-autonomy-policy',
      scope,
      issuedAt,
      ticket,
    } as const
    return { projectPath, confirmAutonomyPolicy }
  }
  return { ...loop, tarquen, confirmed, isTrustedSender, logTelemetry }
}

const UNCONFIRMED = { ok: false, code: 'confirm_autonomy_policy_required' }

test('what lets the team act needs its own confirmation, which is judged after the sender and before the project', async () => {
  const { tarquen, projectPath, confirmed, isTrustedSender } = atWork()
  const refused = await Promise.all([
    tarquen.startTeamHubLoopDuration({ projectPath: '/elsewhere' }),
    tarquen.runTeamHubLoopOnce({ projectPath, execute: true }),
    tarquen.runTeamHubLoopCadence({ projectPath, execute: true }),
    tarquen.installTeamHubLaunchAgent(confirmed('team-hub-launch-agent-load')),
    tarquen.loadTeamHubLaunchAgent({ projectPath }),
    tarquen.unloadTeamHubLaunchAgent({ projectPath }),
    tarquen.cleanupStaleTeamHubWorkerLaunchAgents({ projectPath }),
  ])
  for (const answer of refused) expect(answer).toMatchObject(UNCONFIRMED)

  const request = confirmed('team-hub-launch-agent-load')
  isTrustedSender.mockReturnValueOnce(false)
  expect(await tarquen.loadTeamHubLaunchAgent(request)).toMatchObject({
    error: 'untrusted sender',
    loaded: false,
  })
  expect(await tarquen.loadTeamHubLaunchAgent({ ...request, projectPath: '/' })).toMatchObject({
    error: 'invalid project',
  })
  expect(await tarquen.loadTeamHubLaunchAgent(request)).toMatchObject(UNCONFIRMED)
})

test('a pause holds the cadence until it is resumed', async () => {
  const { tarquen, projectPath } = atWork()
  await tarquen.setTeamHubLoopControl({ projectPath, action: 'pause', reason: ' ' })
  expect(await tarquen.getTeamHubLoopControl(projectPath)).toMatchObject({
    paused: true,
    reason: 'paused from Team',
    updatedBy: 'human',
  })
  expect(await tarquen.runTeamHubLoopCadence({ projectPath })).toMatchObject({ paused: true, ticks: 0 })
  expect(await tarquen.setTeamHubLoopControl({ projectPath, action: 'resume', reason: 'x' })).toMatchObject({
    reason: '',
  })
  expect(await tarquen.runTeamHubLoopCadence({ projectPath, ticks: 2 })).toMatchObject({
    mode: 'dry-run',
    ticks: 2,
  })
})

test('a pause that can’t be written is not told as done', async () => {
  const { tarquen, projectPath } = atWork()
  mkdirSync(join(projectPath, '.nuvro/state/team-hub-loop-control.json'), { recursive: true })
  expect(await tarquen.setTeamHubLoopControl({ projectPath, action: 'pause' })).toMatchObject({
    ok: false,
    paused: false,
  })
})

test.each([
  [
    'console.error(`{"error":"No.","receiptPath":"/r"}`); process.exit(1)',
    { error: 'No.', receiptPath: '/r' },
  ],
  ['process.exit(3)', { error: 'script exited 3', receiptPath: null }],
  ['console.log("Hello")', { error: 'invalid team-hub-loop-runner output' }],
])('the answer of a pass that does %s', async (program, failure) => {
  const { tarquen, projectPath, giveScript } = atWork()
  giveScript('team-hub-loop-runner', program)
  expect(await tarquen.runTeamHubLoopOnce({ projectPath })).toEqual({ ok: false, ...failure })
})

test('an installed agent acts within its bounds, and its status tells what the loop last did', async () => {
  const { tarquen, projectPath, confirmed } = atWork()
  writeTree(join(projectPath, 'nuvro/runs'), {
    'team-hub-loop-runner-1.json': JSON.stringify({
      skipped: [{ label: 'Scheduled' }, { state: 'paused' }, {}, {}],
    }),
    'team-hub-loop-cadence-1.json': JSON.stringify({
      ok: true,
      executedCount: 5,
      ticks: [{ summary: { selectedCount: 2 } }, {}],
    }),
    'team-hub-loop-cadence-2.json': '{"torn',
  })
  const request = { ...confirmed('team-hub-launch-agent-install'), intervalMinutes: 90, limit: 0 }
  expect(await tarquen.installTeamHubLaunchAgent(request)).toMatchObject({
    installed: true,
    execute: true,
    intervalMinutes: 60,
    limit: 3,
    latestCadenceExecutedCount: 5,
    latestCadenceSelectedCount: 2,
    latestHeartbeatBlocker: '4 held lanes: Scheduled; paused; blocked',
  })
})

test('the Commander’s record is stored in its one form, and cleared', async () => {
  const { tarquen, projectPath } = atWork()
  async function stored(supervisor: unknown) {
    const { error } = await tarquen.writeTeamCommanderSupervisor({
      projectPath,
      supervisor: supervisor as null,
    })
    return error ?? (await tarquen.readTeamCommanderSupervisor(projectPath)).supervisor
  }
  expect(await stored({ nextDecision: 'go' })).toMatchObject({
    projectId: 'R&D garden',
    nextDecision: 'idle',
  })
  expect(await stored([])).toBe('invalid supervisor')
  expect(await stored(null)).toBeNull()
})

test('counts that can’t be read come as an error, never as a quiet day', async () => {
  const { tarquen, projectPath, logTelemetry } = atWork()
  expect(await tarquen.getGmSnapshot(projectPath)).not.toHaveProperty('error')
  mkdirSync(join(projectPath, '.nuvro/state/task_episodes.jsonl'), { recursive: true })
  expect(await tarquen.getTeamScoreboard(projectPath)).toMatchObject({
    error: expect.any(String),
    members: [],
  })
  expect(logTelemetry.mock.calls).toMatchObject([
    ['gm_open', { ok: true, roster: 0 }],
    ['team_scoreboard_snapshot', { ok: false }],
  ])
})
