import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { runsPath } from '../measurement/measurementFiles'
import { batchCommand } from './batchCommand'
import { type RunResult, recordSelectionResult } from './holds'
import { commitSelectionResult, reserveSelection } from './reservations'
import { readSelectionState } from './selectionState'

const STATE = '.nuvro/state/member-roster-cursor.json'
const EXECUTE = '--execute --confirm-autonomy-policy'
const worked = { ok: true, status: 'operated', useful_change: true, agent: { engine: 'codex' } }
const failed = (engine: string, error: string) => ({ ok: false, status: 'failed', agent: { engine, error } })

/** A team whose ticks print these payloads, or nothing. */
function team(payloads: Record<string, object | null>) {
  const root = temporaryFolder()
  const slugs = Object.keys(payloads)
  writeTree(root, {
    ...Object.fromEntries(slugs.map(slug => [`nuvro/team/${slug}/MEMBER.md`, `# ${slug}`])),
    'nuvro/team/ROSTER.json': JSON.stringify({ active: [...slugs, 'gone'] }),
    'nuvro.js': `require('fs').appendFileSync('calls', process.argv[2] + '\\n')`,
    'tick.cjs': `const payload = ${JSON.stringify(payloads)}[process.argv[2]]
      console.error('NUVRO_MEMBER_OPERATE_PROGRESS\\t{"status":"running"}')
      if (payload) console.log('a banner\\n' + JSON.stringify(payload))`,
  })
  async function batch(line: string) {
    const args = `${line} --member-operate-script tick.cjs --receipt receipt.json`.split(' ')
    const place = { args, env: { NUVRO_CLI_BIN: join(root, 'nuvro.js') }, cwd: root, appPath: root }
    const printed: string[] = []
    const exit = await batchCommand(place, text => printed.push(text))
    return { exit, printed, ...JSON.parse(readFileSync(join(root, 'receipt.json'), 'utf8')) }
  }
  return { root, batch }
}

test('plain batches go round the roster, but only those that really run', async () => {
  const { root, batch } = team({ a: worked, b: worked, c: worked })
  const liveFile = '.nuvro/state/team-loop-live.jsonl'
  writeTree(root, { [liveFile]: `{"member":"${'long ago'.repeat(200_000)}"}\n` })
  expect(await batch('--execute --limit 2')).toMatchObject({
    exit: 1,
    printed: ['Member batch blocked: execute_requires_confirm_autonomy_policy'],
  })
  const picked = []
  for (const how of ['--seek-work', EXECUTE, EXECUTE])
    picked.push((await batch(`${how} --limit 2`)).members_selected.join(''))
  expect(picked).toEqual(['ab', 'ab', 'ca'])
  const calls = readFileSync(join(root, 'calls'), 'utf8').trim().split('\n')
  expect(calls.toSorted()).toEqual(['autoland', 'autoland', 'task', 'task'])
  const live = await readJsonLinesFile(join(root, liveFile))
  expect(live).toHaveLength(6)
  expect(live).toContainEqual({ at: expect.any(String), member: 'c', status: 'running' })

  // The tool may run the project's own tests then, and now nobody trusts what came with the folder.
  writeTree(root, { 'scripts/gate-sweep': '' })
  expect((await batch(EXECUTE)).exit).toBe(0)
  expect(readFileSync(join(root, 'calls'), 'utf8').trim().split('\n')).toEqual(calls)
})

test('seeking work passes over failures, and a member rests until something new steers it', async () => {
  const { root, batch } = team({ mute: null, idle: { ...worked, useful_change: false } })
  const seek = () => batch(`${EXECUTE} --seek-work --limit 1`)
  expect(await seek()).toMatchObject({ exit: 1, reason: '1 of 2 member operates failed: failed (mute)' })
  expect(await readJsonLinesFile(runsPath(root))).toMatchObject([{ member: 'mute', outcome: 'failed' }])
  expect(await seek()).toMatchObject({
    exit: 0,
    status: 'idle',
    deferred_members: [{ member: 'mute' }, { member: 'idle' }],
  })
  writeTree(root, { 'nuvro/team/idle/feedback.md': '- [ ] Try the other way' })
  expect(await seek()).toMatchObject({ status: 'completed', members_selected: ['idle'] })
})

const cutOff = failed('devin', 'Connection error')

test.each([
  [
    { a: failed('codex', 'rate limit, resets in 5 minutes'), b: worked },
    'rate_limit_backoff',
    [{ member: 'b', retry_after_seconds: 300 }],
  ],
  [{ a: cutOff, b: null, c: cutOff, d: worked }, 'repeated_devin_connection_failure', [{ member: 'd' }]],
  [{ a: cutOff, b: worked, c: cutOff }, null, []],
])('a failure that all would share stops the batch %#', async (payloads, stop_reason, deferred_members) => {
  expect(await team(payloads).batch(`${EXECUTE} --seek-work`)).toMatchObject({
    stop_reason,
    deferred_members,
  })
})

test('a live proof is read out of the engine’s envelope', async () => {
  const saying = (words: object) => ({
    ...worked,
    agent: { output: JSON.stringify({ item: { text: JSON.stringify(words) } }) },
  })
  const { batch } = team({
    a: saying({ safe_for_write_tick: ' TRUE', proof: { summary: 'read it' } }),
    b: saying({ safe_for_write_tick: false }),
    c: saying({}),
  })
  expect((await batch('--live-proof')).outcome).toMatchObject({
    live_proof_safe_members: [{ member: 'a', proof: 'read it' }],
    live_proof_blocked_members: [{ member: 'b', blocker: 'safe_for_write_tick=false' }],
    live_proof_unknown_members: [{ member: 'c', reason: 'missing live-proof JSON' }],
  })
})

const crash: RunResult = {
  agent_started: true,
  ok: false,
  useful_change: null,
  needs_user: false,
  reason: null,
  wake_reason: null,
  status: 'failed',
  input_fingerprint: 'same',
}
const noStart = { ...crash, agent_started: false }

test.each<[string, RunResult[], number | undefined]>([
  ['two crashes', [crash, crash], 15],
  ['three crashes', [crash, crash, crash], 360],
  ['a run that never started, after those', [crash, crash, crash, noStart], 360],
  ['the same on new inputs', [crash, crash, crash, { ...noStart, input_fingerprint: 'new' }], 15],
  ['a question for the person', [{ ...noStart, needs_user: true }], 7 * 24 * 60],
  ['a good run', [crash, { ...crash, ok: true }], undefined],
  ['a member that another run has', [{ ...noStart, reason: 'member_already_running' }], undefined],
])('minutes of rest after %s', async (_, results, minutes) => {
  const state = { cursor: 0, deferred: {} as Record<string, { retry_at: number }>, reservations: {} }
  for (const result of results) await recordSelectionResult('', 'a', result, state, 0)
  expect(state.deferred.a?.retry_at).toBe(minutes && minutes * 60_000)
})

test('a reservation holds while its batch or its tick lives, and a late result changes nothing', async () => {
  const { root } = team({ a: worked })
  const first = await reserveSelection(root, 'a')
  expect(await reserveSelection(root, 'a')).toEqual({ reserved: false, reason: 'member_reserved' })

  const { pid } = spawnSync('true')
  const LEASE = '.nuvro/state/member-loops/a.lock.json'
  writeTree(root, { [STATE]: JSON.stringify({ reservations: { a: { ...first, pid } } }), [LEASE]: 'torn' })
  expect(await reserveSelection(root, 'a')).toMatchObject({ reason: 'member_already_running' })
  writeTree(root, { [LEASE]: JSON.stringify({ pid }) })
  expect(await reserveSelection(root, 'a')).toMatchObject({ reserved: true })

  const before = await readSelectionState(root)
  const token = first.reserved ? first.token : ''
  await commitSelectionResult(root, 'a', crash, { token, roster: ['a'], picked: ['a'], cursor: 1 })
  expect(await readSelectionState(root)).toEqual(before)
})
