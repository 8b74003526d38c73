import { chmodSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { type Fields, recordOf } from '../src/lib/base/json/fields'
import { PASS_STARTED_AT } from '../src/lib/teamHub/hubLoop'
import { endMemberOperateBatch } from '../src/lib/teamHub/loop/actions/memberBatch'
import { fakeMac } from '../test/fakes/mac/fakeMac'
import { fakeNuvroBin } from '../test/fakes/nuvro/fakeNuvro'
import { writeTree } from '../test/support/cloudFolders/trees'
import { aMission, aTask } from '../test/support/teamHub'
import { linuxMachine, teamLoopAtWork } from '../test/support/teamLoopAtWork'

const RUNNER = 'team-hub-loop-runner'
const DUE = '--now 2025-01-01T00:15:00Z'
const ACTING = `${DUE} --execute --confirm-autonomy-policy`

function withMission(env?: NodeJS.ProcessEnv) {
  const loop = teamLoopAtWork(env)
  const lines = [
    aMission({ objective: 'An earlier wording' }),
    aMission(),
    aMission({ id: 'm2', objective: '' }),
  ]
  loop.giveState('missions.jsonl', `${lines.map(line => JSON.stringify(line)).join('\n')}\n{"torn`)
  return loop
}

test('a dry run tells what is due and calls nothing', async () => {
  const { run, read, commands } = withMission()
  const [due, early] = [await run(RUNNER, DUE), await run(RUNNER, '--now 2025-01-01T00:14:59Z')]
  expect(due.line).toMatchObject({ mode: 'dry-run', loopRunnableCount: 1, executedCount: 0 })
  expect(read(due.line.receiptPath).actions).toMatchObject([
    { title: 'Loop tick: Mission: Ship notes', executed: false },
  ])
  expect(read(early.line.receiptPath)).toMatchObject({
    loopRunnableCount: 0,
    skipped: [{ nextCheckLine: 'Next tick: 2025-01-01T00:15:00Z' }],
  })
  expect(commands()).toEqual([])
})

test('a pass that was under way at a stop begins nothing more, and the next one does', async () => {
  const { run, projectPath, commands } = withMission({ TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE: '' })
  const startedAt = Date.now()
  await endMemberOperateBatch(projectPath)
  const { line } = await run(RUNNER, ACTING, { [PASS_STARTED_AT]: String(startedAt) })
  expect(line).toMatchObject({ executedCount: 0, memberOperateReason: 'stopped' })
  expect(commands()).toEqual([])
  expect((await run(RUNNER, ACTING)).line).toMatchObject({ executedCount: 1 })
})

test.each([
  ['--execute', '{}', '--execute requires --confirm-autonomy-policy or TEAM_HUB_AUTONOMY_CONFIRMED=1.'],
  [ACTING, '{"tasks": [', expect.stringContaining('tasks.projection.json')],
])(
  'a pass with %s on the projection %s fails, and leaves a receipt of that',
  async (args, projection, error) => {
    const { run, read, giveState, commands } = withMission()
    giveState('tasks.projection.json', projection)
    const { status, line, stdout } = await run(RUNNER, args)
    expect([status, stdout, commands()]).toEqual([1, '', []])
    expect(read(line.receiptPath)).toMatchObject({ ok: false, mode: 'execute', error })
  },
)

test.each([
  [
    'is done',
    { prints: '\u001b[32mnuvro\u001b[0m {"ok":true}\nbye' },
    { executedCount: 1, failedActions: [] },
  ],
  [
    'fails',
    { prints: { ok: true, ticks: [{ status: 'failed', reason: 'x' }] } },
    {
      executedCount: 0,
      failedActions: [{ error: 'Mission tick failed: x', errorCode: 'mission_tick_failed' }],
    },
  ],
  [
    'waits for its goal to be started',
    { prints: 'at {x} {"error":{"note":"}","code":"native_goal_not_started"}}', status: 2 },
    { failedActions: [], skippedActions: [{ missionId: 'm1', skipReason: 'needs_native_goal_start' }] },
  ],
])('a mission tick that %s', async (_, answer, outcome) => {
  const { run, read, tool, commands } = withMission()
  tool.answer({ 'mission run': answer })
  const { status, line } = await run(RUNNER, ACTING)
  expect(commands()).toEqual(['mission run m1 --max-ticks 1 --max-wall 60 --complete-on-pass --json'])
  expect(status).toBe(0)
  expect(line).toMatchObject(outcome)
  expect(read(line.receiptPath)).toMatchObject(outcome)
})

test('everything due gets its turn, one in a pass, whatever can’t be done', async () => {
  const { run, tool, commands, giveState, projectPath, state } = teamLoopAtWork()
  writeTree(projectPath, { 'nuvro/team/ava/MEMBER.md': '# Ava' })
  const missions = ['m1', 'm2', 'm3', 'm4', 'm5'].map(id => aMission({ id, objective: `Ship ${id}` }))
  giveState('missions.jsonl', missions.map(line => JSON.stringify(line)).join('\n'))
  const aGoal = (id: string, owner: string) =>
    aTask({ id, objective: `Weed ${id}`, owner, metadata: { loop: true }, status: 'open' })
  giveState('tasks.projection.json', {
    goals: { items: [{ id: 'g', title: 'Grow the best beans' }] },
    tasks: [aGoal('t1', 'ava'), aGoal('t2', 'gone')],
  })
  tool.answer({
    'mission run m1': { prints: { code: 'native_goal_not_started' }, status: 2 },
    'mission run m2': { prints: 'disk full', status: 1 },
    'mission run': { prints: { ok: true } },
  })
  const passes = []
  for (let pass = 0; pass < 4; pass++) passes.push((await run(RUNNER, ACTING)).line)
  expect(passes).toMatchObject(passes.map(() => ({ executedCount: 1 })))
  const done = commands().filter(line => /^mission run m[345]|^task current-step/.test(line))
  expect(new Set(done.map(line => line.split(' ').slice(0, 3).join(' '))).size).toBe(4)
  expect(state('tasks.projection.json').tasks).toHaveLength(3)
})

test('no pass acts in a folder whose settings for engines nobody trusts', async () => {
  const { run, projectPath, commands } = withMission()
  writeTree(projectPath, { '.claude/settings.json': '{}' })
  expect((await run(RUNNER, ACTING)).line).toMatchObject({ error: expect.stringContaining('trust') })
  expect(commands()).toEqual([])
})

test('of two passes at once one acts, with the tool that the application brings', async () => {
  const { run, tool, appPath, read, commands } = withMission()
  const own = { NUVRO_CLI_BIN: '', PATH: dirname(process.execPath) }
  writeTree(appPath, {
    'resources/nuvro/nuvro.js': `await import(${JSON.stringify(pathToFileURL(fakeNuvroBin))})`,
  })
  tool.answer({ 'mission run': { prints: { ok: true } } })
  const both = await Promise.all([run(RUNNER, ACTING, own), run(RUNNER, ACTING, own)])
  expect(both.map(({ line }) => read(line.receiptPath).mode).sort()).toEqual(['dry-run', 'execute'])
  expect(commands()).toHaveLength(1)
})

test('with its budget spent a pass starts no action, and wakes the members instead', async () => {
  const { run, commands, giveScript } = withMission()
  giveScript('member-operate-batch', '')
  const env = { TEAM_HUB_LOOP_RUNNER_BUDGET_MS: '1', TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE: '' }
  expect((await run(RUNNER, ACTING, env)).line).toMatchObject({
    deferredActions: [{ reason: 'tick budget spent' }],
    memberOperateReason: 'kicked',
    runnableCount: 2,
    executedCount: 1,
  })
  expect(commands()).toEqual([])
})

test('on a Mac a pass that acts runs in the sandbox, once', async () => {
  const [{ run, tool, appPath }, mac] = [withMission(), fakeMac()]
  tool.answer({ 'mission run': { prints: { ok: true } } })
  expect((await run(RUNNER, ACTING, mac.env)).line).toMatchObject({ executedCount: 1 })
  expect(mac.calls().map(({ args }) => args.slice(0, 2))).toEqual([
    ['-f', join(appPath, 'scripts/lib/background-cli.sb')],
  ])
  expect(tool.calls()).toMatchObject([{ env: { NUVRO_BACKGROUND_CLI_ONLY: '1' } }])
})

test('there Codex looks at the project in its own sandbox, and starts nothing else of the person’s', async () => {
  const mac = fakeMac()
  const { run, home, projectPath, giveState, state } = teamLoopAtWork(mac.env)
  const codex = join(home, 'codex')
  writeTree(projectPath, { 'README.md': 'A garden' })
  const looks = `"${mac.env.TARQUEN_FAKE_MACHINE}/sandbox-exec" -p x cat README.md && cat && echo "$*"`
  writeTree(home, {
    codex: `#!/bin/sh\nif [ "$1" = mcp ]; then echo '[{"name":"screen"}]'; else ${looks}; fi\n`,
  })
  chmodSync(codex, 0o755)
  const objective = 'Supervisor decision: wait\nSidecar while waiting: check the beans'
  giveState('tasks.projection.json', {
    tasks: [aTask({ id: 't1', title: 'Buy', objective, status: 'open' })],
  })
  expect((await run(RUNNER, ACTING, { TARQUEN_CODEX_BIN: codex })).line).toMatchObject({ executedCount: 1 })
  const proof = () => state('tasks.projection.json').tasks.map((task: Fields) => recordOf(task.review).proof)
  await expect
    .poll(proof, { timeout: 30_000 })
    .toContainEqual(
      expect.stringMatching(
        /A garden.*check the beans.*exec .*mcp_servers.screen.enabled=false .*-s read-only /s,
      ),
    )
})

test.each([
  ['process.exitCode = process.env.DISPLAY ? 9 : 3', true, 3],
  ['process.kill(process.pid, "SIGINT")', true, 130],
  ['process.kill(process.pid, "SIGKILL")', true, 1],
  ['process.exitCode = 3', false, 1],
])('the wrapper of %s (on a Mac: %s) ends with %i', async (program, isMac, status) => {
  const { host } = teamLoopAtWork({ DISPLAY: ':0', ...fakeMac().env })
  const words = host.scriptWords('run-background-cli', [process.execPath, '-e', program])
  expect(await host.run(words, { env: isMac ? {} : { TARQUEN_FAKE_MACHINE: linuxMachine() } })).toMatchObject(
    { status },
  )
})
