import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { EXECUTE, ticksAtWork } from '../../../../test/support/ticks/ticksAtWork'
import { readSettings } from '../../application/settings'
import { accountOwner } from '../../backend/accountOwner'
import { memberRunFinalOutcome } from '../../members/runChat/outcome'
import { LOOP_ENABLED_BY } from './othersCredits'

test('a planned tick leaves a receipt, the latest file and a feed line, and takes nothing', async () => {
  const { tick, read, state, root } = await ticksAtWork()
  const { exit, stdout, stderr, ...payload } = await tick()

  expect([exit, stderr]).toEqual([0, 'Engine for ada: codex (from default).\n'])
  expect(payload).toMatchObject({
    status: 'planned',
    reason: 'dry_run_plan_ready',
    next_step: 'Water the roses',
  })
  expect(payload.tuskel_event.receipt_relpath).toMatch(/^nuvro\/runs\/member-operate-ada-[\dT-]+Z\.json$/)
  expect(read(payload.tuskel_event.receipt_relpath)).toBe(stdout)
  expect(state('latest')).toMatchObject(payload)
  expect(JSON.parse(read('.nuvro/state/tuskel-feed.jsonl'))).toMatchObject({ kind: 'claim', agent: null })
  expect(readdirSync(join(root, '.nuvro/state/member-loops'))).toEqual(['ada.latest.json'])
  expect(readdirSync(join(root, 'nuvro/team/ada'))).toEqual(['MEMBER.md'])
})

test('nothing is executed without the confirmation', async () => {
  const { start, state } = await ticksAtWork()
  const { exit, stdout } = await start(['ada', '--execute']).ended
  expect([exit, state('latest').reason]).toEqual([1, 'execute_requires_confirm_autonomy_policy'])
  expect(stdout).toMatch(/^Operate blocked for ada: .*\nNext: .* ada --execute --confirm-autonomy-policy\n$/)
})

test('a failed wake fails only a real tick, never explains a later one, and holds no handoff', async () => {
  const { tick, tool, engine, state, project } = await ticksAtWork()
  const cause = 'member not found (exit 2)'
  tool('echo "Error: member not found" >&2; exit 2')
  expect(await tick()).toMatchObject({ exit: 0, status: 'failed', wake: { cause } })
  expect(await tick(...EXECUTE)).toMatchObject({ exit: 1, blocked_reason: `Wake failed: ${cause}` })

  project.write({ 'ask.json': '{ "id": "h1", "from": "bo", "ask": "Count\\nthe roses" }' })
  engine('grep -x "> the roses"')
  expect(await tick(...EXECUTE, '--handoff-file', 'ask.json')).toMatchObject({
    status: 'operated',
    handoff: { id: 'h1', from: 'bo' },
    stderr: expect.stringContaining("Working on bo's handoff: Count the roses"),
  })
  expect(state('latest')).not.toHaveProperty('blocked_reason')
})

test.each([
  ['nuvro/team/ada/goals.json', 'failed'],
  ['.nuvro/state/member-loops/ada.lock.json', 'skipped'],
  ['.nuvro/state/member-loops/ada.spend.json', 'budget_hold'],
  ['.nuvro/state/member-loops.json', 'budget_hold'],
])('a damaged %s is named to the person, with a way out', async (file, status) => {
  const { tick, tool } = await ticksAtWork({ [file]: '{ torn' })
  if (status === 'failed') tool('echo "SyntaxError: Expected property name in JSON" >&2; exit 1')
  const { exit, ...receipt } = await tick(...EXECUTE)
  expect(receipt.status).toBe(status)
  const { text } = memberRunFinalOutcome({ code: exit, receipt, durationMs: 5000 })
  expect(text).toMatch(new RegExp(`the file ${file} is damaged\\. \\w.{20,}`))
})

test.each([
  ['a slug that leaves the team', ['..'], /must be a local slug/],
  ['a member that is not there', ['bo'], /Run: nuvro member create bo/],
  [
    'a handoff that cannot be read',
    ['ada', '--handoff-file', 'none.json'],
    /Could not read the handoff: ENOENT/,
  ],
])('%s is refused before anything is written', async (_, args, words) => {
  const { start, root } = await ticksAtWork({ 'nuvro/MEMBER.md': '' })
  expect(await start(args).ended).toMatchObject({ exit: 1, stderr: expect.stringMatching(words) })
  expect(existsSync(join(root, '.nuvro'))).toBe(false)
})

test.each([
  [
    '{"decision":"tick","next_command":"Prune"}',
    { status: 'operated', selected_target: 'Prune', wake: { resolved: { decision: 'tick' } } },
  ],
  [
    '{"decision":"wait","reason":"open_experiment_proposed"}',
    {
      status: 'needs_user',
      ask: 'Human review is waiting on: open_experiment_proposed.',
      execution_worktree: { cleanup: { removed: true } },
    },
  ],
])("a wait on the member's own files is settled by a forced wake: %s", async (forced, outcome) => {
  const { tick, tool, project } = await ticksAtWork()
  project.write({ 'nuvro/team/ada/MISSION.md': 'Roses' })
  const waits = '{"decision":"wait","reason":"workspace_dirty_in_member_scope"}'
  tool(`case "$*" in *--force) echo '${forced}';; *) echo '${waits}';; esac`)
  expect(await tick()).toMatchObject({
    status: 'waiting',
    wake: { dirty_bypass: { code: 'non_routine_dirty' } },
  })
  expect(await tick(...EXECUTE)).toMatchObject({ exit: 0, ...outcome })
})

test('with spending off no engine starts, and one that cannot start costs nothing', async () => {
  const { tick, project, state } = await ticksAtWork()
  project.write({ '.nuvro/state/member-loops.json': '{ "members": { "ada": { "dailyCapUsd": 0 } } }' })
  expect(await tick(...EXECUTE)).toMatchObject({ exit: 0, ending: 'no_money', agent_started: false })
  expect(state('spend')).toBeUndefined()

  project.write({ '.nuvro/state/member-loops.json': '{}' })
  expect(await tick(...EXECUTE, '--codex-bin', '/no/codex')).toMatchObject({ exit: 1, status: 'failed' })
  expect(state('spend')).toMatchObject({ estCost: 0, reservations: {} })
})

test('an engine gets what is left of a typed limit: Claude as its budget, the others as hours', async () => {
  const { tick, engine, project, state } = await ticksAtWork()
  project.write({ '.nuvro/state/member-loops.json': '{ "members": { "ada": { "dailyCapUsd": "4" } } }' })
  engine(`echo '{"type":"result","result":"Done","total_cost_usd":1.25}'`)
  const run = (agent: string) => tick(...EXECUTE, '--agent', agent, '--max-wall', '21600')
  expect((await run('claude')).agent).toMatchObject({
    command: expect.stringContaining('--max-budget-usd 4'),
    cost_usd: 1.25,
  })
  const { composed_prompt, max_wall_seconds } = await run('codex')
  expect([composed_prompt, max_wall_seconds]).toEqual([
    expect.stringContaining('cut off after about 120 minutes'),
    7200,
  ])
  expect(state('spend')).toMatchObject({ runs: 2, estCost: 2_250_000, reservations: {} })
  expect((await run('claude')).agent.command).toContain('--max-budget-usd 1.75')
  expect(await run('claude')).toMatchObject({ reason: 'budget_exceeded' })
})

test("a teammate rests where its cloud engine would cost another person's credits", async () => {
  const { tick, start, project, home } = await ticksAtWork()
  const owner = (userId: string) => accountOwner({ ...readSettings({}), authToken: 't', userId })
  mkdirSync(join(home, '.nuvro'))
  writeFileSync(join(home, '.nuvro/credentials.json'), '{ "token": "t", "user_id": "ben" }')
  async function keepWorking(enabledBy: string, ...engine: string[]) {
    const members = { ada: { on: true, enabledBy } }
    project.write({ '.nuvro/state/member-loops.json': JSON.stringify({ members }) })
    const { reason, brain } = await tick(...EXECUTE, '--keep-working', ...engine)
    return reason === 'switched_on_by_another' ? 'rests' : brain.agent
  }

  // Without a model it would move to the cloud engine.
  expect(await keepWorking(owner('ann'), '--agent', 'claude')).toBe('rests')
  expect(await keepWorking(owner('ann'), '--agent', 'claude', '--model', 'opus')).toBe('claude')
  expect(await keepWorking(owner('ben'), '--agent', 'nuvro', '--model', 'pro')).toBe('nuvro')

  const inLoopOfAnn = { [LOOP_ENABLED_BY]: owner('ann') }
  const { reason } = await start(['ada', '--json', '--agent', 'nuvro', ...EXECUTE], inLoopOfAnn).ended
  expect(reason).toBe('switched_on_by_another')
})

test("a provider's wall defers ticks until its reset, every time", async () => {
  const { tick, engine, state, project } = await ticksAtWork()
  engine('echo "rate limit, resets in 1 minute" >&2; exit 1')
  for (const runs of [1, 2]) {
    expect(await tick(...EXECUTE)).toMatchObject({
      status: 'failed',
      target_backoff: { consecutive_failures: 0 },
    })
    expect(await tick(...EXECUTE)).toMatchObject({ exit: 0, status: 'deferred', reason: 'rate_limit' })
    expect(state('spend').runs).toBe(runs)
    const latest = state('latest')
    latest.provider_wall.until = new Date(Date.now() - 1).toISOString()
    project.write({ '.nuvro/state/member-loops/ada.latest.json': JSON.stringify(latest) })
  }
})
