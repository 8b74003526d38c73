import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createCliLocation } from '../../productCli/cliLocation'
import { evaluateRoutineDirtyBypass } from './dirtyBypass'
import { createRunNuvro, type ToolRun, wakeFailureCause } from './runNuvro'
import { judgeWake, type WakeFacts } from './wakeDecision'
import { deriveWakePlan } from './wakePlan'

test.each([
  ['setInterval(() => {}, 1000)', 200, 'the wake check timed out'],
  ['process.exit(3)', 15_000, 'the wake check exited with exit 3 and printed no error'],
  ['console.log("hello")', 15_000, 'the wake check printed no readable answer'],
  ['console.log("hello\\n{}")', 15_000, 'the wake check returned no decision'],
])("the application's own tool is found where the PATH has none: %s", async (code, timeoutMs, cause) => {
  const { root } = gitProject({ 'resources/nuvro/nuvro.js': code })
  const env = { PATH: root }
  const location = createCliLocation({ env, appFolder: root, nuvroCliCheckout: '' })
  const run = await createRunNuvro({ root, env, location, nuvroBin: 'nuvro', timeoutMs })('wake', [])
  expect(wakeFailureCause(run)).toBe(cause)
})

test('a computer without the tool is told so', async () => {
  const root = temporaryFolder()
  const env = { PATH: root }
  const location = createCliLocation({ env, appFolder: root, nuvroCliCheckout: '' })
  const run = await createRunNuvro({ root, env, location, nuvroBin: 'nuvro' })('wake', [])
  expect(wakeFailureCause(run)).toBe('the Nuvro CLI is not installed')
})

test("the plan names the member as claimant and takes the acceptance's first line", () => {
  const answer = {
    current_experiment: { next_step: 'nuvro task claim T-7 --as member' },
    next_command: 'nuvro task claim T-8 --as member-two',
    mission: { acceptance: [' ', 'It  blooms'] },
  }
  expect(deriveWakePlan(answer, 'ada')).toMatchObject({
    proposedNextStep: 'nuvro task claim T-7 --as ada',
    boardPick: answer.next_command,
    proofTarget: 'It blooms',
  })
})

test.each<[object, Partial<WakeFacts>, string | undefined, string | null]>([
  [{ decision: 'Tick' }, {}, undefined, null],
  [{}, {}, 'wake_failed', null],
  [{ decision: 'stop' }, { primeJson: { needs_user: true, ask: 'Why?' } }, 'blocked_on_human_ask', 'Why?'],
  [{ decision: 'stop' }, { lacksScoreTarget: true }, 'wake_said_stop', null],
  [{ decision: 'wait', reason: 'resting' }, {}, 'wake_said_wait', null],
  [
    { decision: 'wait', reason: 'dirty_member_scope' },
    { mayWrite: false, isBypassed: true },
    undefined,
    null,
  ],
  [
    { decision: 'wait', reason: 'open_experiment_x' },
    {},
    'blocked_on_human_ask',
    'Resolve the wake blocker before rerunning: open_experiment_x.',
  ],
])('the wake %j with %j', (json, facts, reason, ask) => {
  const usual = {
    primeJson: null,
    isBypassed: false,
    mayWrite: true,
    hasHandoff: false,
    lacksScoreTarget: false,
  }
  const verdict = judgeWake({ ...usual, wake: { ok: true, json } as ToolRun, ...facts })
  expect([verdict.hold?.reason, verdict.ask]).toEqual([reason, ask])
})

test("only a member's routine files lift a wait", async () => {
  const { git, root, project } = gitProject({ 'nuvro/team/ada/MISSION é.md': 'Roses' })
  const judge = (wakeJson?: object) =>
    evaluateRoutineDirtyBypass(git, { member: 'ada', reason: 'dirty_in_member_scope', root, wakeJson })
  project.write({ 'other.md': '' })
  expect(await judge()).toMatchObject({ allow: false, code: 'dirty_paths_unknown' })
  project.write({ 'nuvro/team/ada/now.md': '', 'nuvro/runs/member-operate-ada-1.json': '' })
  expect(await judge({ dirty_paths: [] })).toMatchObject({ allow: true, source: 'git' })
  expect(await judge({ dirtyFiles: ['./other.md'] })).toMatchObject({ allow: false, blocked: ['other.md'] })
  project.run('mv', 'nuvro/team/ada/MISSION é.md', 'nuvro/team/ada/chat.md')
  expect(await judge()).toMatchObject({ allow: false, blocked: ['nuvro/team/ada/MISSION é.md'] })
})
