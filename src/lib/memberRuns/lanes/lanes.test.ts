import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from 'esbuild'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { hasEnded, lanesAtWork } from '../../../../test/support/lanesAtWork'
import { buildScript } from '../../../../test/support/sampleScript/build'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { scripts } from '../../../../tools/bundles.mjs'
import { askOutside, type OutsideNews } from '../isolation/askOutside'
import { type CodexRun, OUTSIDE } from '../isolation/codexRun'
import { openOutside } from '../isolation/outside'
import { readHandoffRequest } from './handoffRequest'
import { nuvroFallbackEnv } from './index'
import { createThinkingBuffer } from './thinkingBuffer'

type Lanes = ReturnType<typeof lanesAtWork>

const ask = { prompt: 'Water the beds', maxWallSeconds: 60 }
const codex = { ...ask, model: 'sol', effort: 'high' }
const printing = (...records: unknown[]) =>
  `cat <<'END'\n${records.map(record => JSON.stringify(record)).join('\n')}\nEND`
const OVERSIZED_LINE = `head -c 1048577 /dev/zero | tr '\\0' x; echo`
const fakeQv = resolve('test/fakes/qv/qv.js')

test.each<[string, (lanes: Lanes, bin: string) => ReturnType<Lanes['spawnCursorAgent']>, string]>([
  ['Cursor', lanes => lanes.spawnCursorAgent(ask), '--trust -p <prompt>'],
  [
    'Antigravity',
    (lanes, agyBin) => lanes.spawnAntigravityAgent({ ...ask, agyBin, liveProof: true }),
    '-p <prompt> --mode plan',
  ],
  [
    'Grok',
    (lanes, grokBin) => lanes.spawnGrokAgent({ ...ask, grokBin, model: 'm' }),
    '--always-approve -m m -p <prompt>',
  ],
  [
    'Devin',
    (lanes, devinBin) =>
      lanes.spawnDevinAgent({ ...ask, devinBin, model: 'm', permissionMode: 'auto', liveProof: true }),
    '--model m --permission-mode auto --respect-workspace-trust false -p -- <prompt>',
  ],
])(
  '%s gets the prompt, may only offer proof, and is recorded without the prompt',
  async (name, run, args) => {
    const lanes = lanesAtWork()
    const result = await run(lanes, lanes.program('echo "$NUVRO_AGENT_PROOF_ONLY $*"', 'cursor-agent'))
    const said = `1 ${args.replace('<prompt>', ask.prompt)}`
    expect(result).toMatchObject({ ok: true, error: null, output: `${said}\n`, cwd: lanes.root })
    expect(result.command).toContain(`cursor-agent ${args}`)
    expect(lanes.progress).toEqual([
      { kind: 'phase', text: expect.stringContaining(`Asked ${name}`) },
      { kind: 'thinking', text: said },
      { kind: 'text', text: said },
    ])
  },
)

describe('the end of an engine', () => {
  test.each([
    ['exit 3', { status: 3, stopped_early: false, error: 'exited 3' }],
    [
      'exit 143',
      { stopped_early: true, error: expect.stringMatching(/^stopped early after \d+s \(exit 143\)$/) },
    ],
    ['echo Signed out >&2; exit 1', { stderr: 'Signed out\n', error: 'exited 1' }],
    [`printf '%16000s' x`, { ok: true, output: 'x'.padStart(16_000) }],
    [`printf '%16001s' x`, { output: `${' '.repeat(16_000)}\n...[truncated]` }],
  ])('%s, without reading its prompt', async (lines, expected) => {
    const { spawnCodexAgent, program } = lanesAtWork()
    const prompt = 'long '.repeat(200_000)
    expect(await spawnCodexAgent({ ...codex, prompt, codexBin: program(lines) })).toMatchObject(expected)
  })

  test('a missing program has spent nothing', async () => {
    const result = await lanesAtWork().spawnCodexAgent({ ...codex, codexBin: '/no/codex' })
    expect(result).toMatchObject({
      ok: false,
      status: 1,
      start_failed: true,
      error: 'spawn /no/codex ENOENT',
    })
  })

  test.each([
    [`'exit 143'`, 'exit 143'],
    [`'exit 0'`, 'exit 0'],
    [`''`, 'exit unknown'],
  ])('the wall clock counts, and nothing is left running, under trap %s', async (trap, ending) => {
    const lanes = lanesAtWork()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const grokBin = lanes.program(`trap ${trap} TERM; sleep 600 & echo $!; wait`)
    const running = lanes.spawnGrokAgent({ ...ask, grokBin, maxWallSeconds: 900 })
    await vi.waitFor(() => expect(lanes.progress).toHaveLength(2), 10_000)
    vi.advanceTimersByTime(900_000)
    if (trap === `''`) vi.advanceTimersByTime(5000)
    vi.useRealTimers()
    const result = await running
    const error = `killed after 900s wall clock (${ending})`
    expect(result).toMatchObject({ ok: false, timed_out: true, stopped_early: false, error })
    expect(hasEnded(Number(result.output))).toBe(true)
  })

  test('a stop ends the running engine, and no other starts after it', async () => {
    const { spawnGrokAgent, program, progress, worker } = lanesAtWork()
    const grokBin = program(`trap 'exit 1' TERM; echo Working; sleep 600 & wait`)
    const running = spawnGrokAgent({ ...ask, grokBin })
    await expect.poll(() => progress).toHaveLength(2)
    expect(worker.stopWorkerChild()).toBe(true)
    expect(await running).toMatchObject({ stopped_early: true, status: 1, timed_out: false })
    expect(worker.stopWorkerChild()).toBe(false)
    expect(await spawnGrokAgent({ ...ask, grokBin })).toMatchObject({
      stopped_early: true,
      start_failed: true,
    })
  })
})

describe('Claude', () => {
  const claude = { ...ask, permissionMode: 'plan', model: 'm', budgetUsd: 4.3 }
  const record = (fields: object) => printing({ type: 'result', total_cost_usd: 1.25, ...fields })
  const usedUp = {
    ...{ subtype: 'error_max_budget_usd', total_cost_usd: 4.31, is_error: true },
    errors: ['Reached maximum budget ($4.3)'],
  }

  test.each([
    [record({ result: 'Watered.' }), { ok: true, output: 'Watered.', cost_usd: 1.25 }],
    [record({ result: 'Overloaded', is_error: true }), { ok: false, error: 'Overloaded', cost_usd: 1.25 }],
    [
      `${record(usedUp)}\nexit 1`,
      {
        ...{ ok: false, timed_out: true, error: 'stopped at its budget of $4.3', cost_usd: 4.31 },
        output: 'Reached maximum budget ($4.3)',
      },
    ],
    [
      `${record({ result: 'Not logged in', is_error: true })}\nexit 1`,
      { ok: false, error: 'Not logged in', output: 'Not logged in' },
    ],
    ['echo Signed out; exit 1', { ok: false, error: 'exited 1', output: 'Signed out\n', cost_usd: null }],
  ])('keeps to its budget and tells its cost (%#)', async (lines, expected) => {
    const { spawnClaudeAgent, program, root } = lanesAtWork()
    const claudeBin = program(`echo "$NUVRO_AGENT_PROOF_ONLY $*" > asked; ${lines}`)
    expect(await spawnClaudeAgent({ ...claude, claudeBin })).toMatchObject(expected)
    expect(readFileSync(join(root, 'asked'), 'utf8')).toBe(
      '1 -p Water the beds --permission-mode plan --model m --output-format json --settings {"verbose":false} --max-budget-usd 4.3\n',
    )
  })
})

describe('Codex', () => {
  const turn = (usage: object) => ({ type: 'turn.completed', usage })
  const full = turn({
    input_tokens: 10,
    cached_input_tokens: 4,
    output_tokens: 5,
    reasoning_output_tokens: 2,
  })
  const message = (text: string) => ({ type: 'item.completed', item: { type: 'agent_message', text } })
  const refusal = { type: 'error', error: { code: 'model_not_found' } }

  test('takes notes, but no settings from a folder that the person doesn’t trust', async () => {
    const { spawnCodexAgent, program, root } = lanesAtWork({}, false)
    mkdirSync(join(root, '.codex/rules'), { recursive: true })
    writeFileSync(join(root, 'AGENTS.md'), 'Speak of the sun.\n')
    await spawnCodexAgent({ ...codex, codexBin: program('echo "$* $(cat)" > asked') })
    const asked = readFileSync(join(root, 'asked'), 'utf8')
    expect(asked).toContain(`"${root}"={trust_level="untrusted"}`)
    expect(asked).toMatch(/Speak of the sun\..*Water the beds$/ms)
  })

  test('reads its prompt in its sandbox, and its steps are told in order', async () => {
    const { spawnCodexAgent, program, progress, root } = lanesAtWork()
    const thought = (delta: string) => ({ method: 'item/agentReasoning/delta', params: { delta } })
    const run = { type: 'item.started', item: { type: 'command_execution', command: 'ls  -a' } }
    const events = printing(thought('Hm.'), thought('Aha.'), run, message('One.'), message('Two.'), full)
    const codexBin = program(`echo "$* $(cat)" > asked; ${events}`)
    const result = await spawnCodexAgent({ ...codex, codexBin, sandbox: 'read-only', bypassSandbox: false })
    expect(readFileSync(join(root, 'asked'), 'utf8')).toBe(
      `exec --ephemeral --json -m sol -c model_reasoning_effort="high" -s read-only -C ${root} - Water the beds\n`,
    )
    expect(result).toMatchObject({ ok: true, output: 'One.\n\nTwo.', usage: { total_tokens: 15 } })
    expect(progress.slice(1).map(({ text }) => text)).toEqual(['Hm.', 'Aha.', 'Run: ls -a', 'One.', 'Two.'])
  })

  test('of a long run the end is kept, where its summary is', async () => {
    const { spawnCodexAgent, program } = lanesAtWork()
    const codexBin = program(printing(message('x'.repeat(16_000)), message('Done.')))
    const { output } = await spawnCodexAgent({ ...codex, codexBin })
    expect([output.length, output.slice(-8)]).toEqual([16_000, 'x\n\nDone.'])
  })

  test('asked for from the isolation of a Mac, it works outside of that, and a stop reaches it there', async () => {
    const { spawnCodexAgent, program, progress, worker, env, root } = lanesAtWork()
    env.TARQUEN_CODEX_BIN = program(
      `[ "$1" = mcp ] && echo '[]' && exit\necho $$ > pid\n${printing(message('One.'))}\nexec sleep 600`,
    )
    const outside = await openOutside({ env: { ...env }, home: root, appPath: root })
    onTestFinished(outside.close)
    env[OUTSIDE] = outside.path
    await buildScript(root, 'scripts/codex-outside.ts')
    const running = spawnCodexAgent({ ...codex, sandbox: 'read-only', bypassSandbox: false })
    await expect.poll(() => progress.at(-1)?.text, { timeout: 15_000 }).toBe('One.')
    worker.stopWorkerChild()
    expect(await running).toMatchObject({ stopped_early: true, output: 'One.' })
    expect(hasEnded(Number(readFileSync(join(root, 'pid'), 'utf8')))).toBe(true)

    const free = { model: 'sol', cwd: root, sandbox: 'danger-full-access' } as unknown as CodexRun
    const heard: OutsideNews[] = []
    await askOutside(outside.path, { run: free, prompt: 'Hi' }, news => void heard.push(news))
    expect(heard).toEqual([{ error: expect.stringContaining('Codex needs its sandbox') }])
  })

  test.each([
    ['a turn without counts', printing(turn({ input_tokens: 1 }), full), { usage: null }],
    ['a line too long to read', `${OVERSIZED_LINE}; ${printing(full)}`, { usage: null }],
    [
      'a part larger than its whole',
      printing(turn({ ...full.usage, cached_input_tokens: 11 }), full),
      { usage: { cached_input_tokens: null, reasoning_output_tokens: 4, total_tokens: 30 } },
    ],
    ['a refused model', `${printing(refusal)}\nexit 1`, { modelRejected: true }],
    ['a refusal and an answer', `${printing(refusal, message('Hi'))}\nexit 1`, { modelRejected: false }],
    ['a refusal and a signal', `${printing(refusal)}\nkill $$`, { modelRejected: false }],
  ])('%s', async (_, lines, expected) => {
    const { spawnCodexAgent, program } = lanesAtWork()
    expect(await spawnCodexAgent({ ...codex, codexBin: program(lines) })).toMatchObject(expected)
  })
})

describe('the cloud engine', () => {
  test.each([
    ['NUVRO-API', 'pro'],
    ['unknown', 'fast'],
  ])('runs the model %s on the lane %s', async (model, lane) => {
    const prompt = 'tells its arguments'
    const result = await lanesAtWork().spawnNuvroAgent({ ...ask, prompt, model, qvBin: fakeQv })
    const args = [`--${lane}`, '--local', '--print', '--output-format', 'stream-json', prompt]
    expect(result).toMatchObject({ ok: true, model: lane, lane, output: JSON.stringify(args) })
  })

  test.each([
    [printing({ type: 'result', ok: false, error: 'No way.' }), { ok: false, status: 0, error: 'No way.' }],
    [OVERSIZED_LINE, { ok: false, error: 'The Nuvro result exceeded the worker line limit.' }],
    [`${printing({ type: 'result', ok: true, output: 'Done.' })}\necho Bye`, { ok: true, output: 'Done.' }],
  ])('is judged by its result record (%#)', async (lines, expected) => {
    const { spawnNuvroAgent, program } = lanesAtWork()
    expect(await spawnNuvroAgent({ ...ask, qvBin: program(lines) })).toMatchObject(expected)
  })

  test('the fallback runs in the cloud under the saved sign-in, with the tools here', async () => {
    const { spawnNuvroAgent, root, env, progress } = lanesAtWork({ TARQUEN_QV_BIN: fakeQv })
    await build({ ...scripts(['scripts/nuvro-fast-runner.ts']), outdir: join(root, 'dist/scripts') })
    writeFileSync(join(root, 'package.json'), '{"type":"module"}')
    mkdirSync(join(root, '.nuvro'))
    writeFileSync(join(root, '.nuvro/credentials.json'), '{"token":"of-ada"}')
    const fallbackEnv = await nuvroFallbackEnv({ env: { ...env, HOME: root }, home: root })
    expect(fallbackEnv.TARQUEN_AUTH_TOKEN).toBe('of-ada')

    const run = (prompt: string) => spawnNuvroAgent({ ...ask, prompt, fallbackEnv })
    expect((await run('tells its arguments')).output).toContain('"--fast","--cloud"')
    expect(await run('writes')).toMatchObject({ ok: true, status: 0 })
    expect(progress).toContainEqual({ kind: 'tool', text: 'write notes.md' })
    expect(await run('gives up')).toMatchObject({ ok: false, status: 1, error: 'No way.' })
  })
})

test('thinking is held back for a while after each record', () => {
  const told: unknown[] = []
  let now = 0
  const thinking = createThinkingBuffer(
    ({ text }) => told.push(text),
    () => now,
  )
  for (const piece of ['a', 'b', 'c']) thinking.add(piece)
  now = 1501
  thinking.add('d')
  expect(told).toEqual(['a', 'bcd'])
})

test('a handoff that is not whole, or not for this member, is refused', async () => {
  const file = join(temporaryFolder(), 'handoff.json')
  const read = (request: object) => {
    writeFileSync(file, JSON.stringify(request))
    return readHandoffRequest(file, 'ada')
  }
  expect(await read({ id: 7, from: 'bo', ask: ' Weed ' })).toEqual({ id: '7', from: 'bo', ask: 'Weed' })
  await expect(read({ from: 'bo', ask: ' ' })).rejects.toThrow('has no ask or no sender')
  await expect(read({ from: 'bo', to: 'cy', ask: 'Weed' })).rejects.toThrow('the handoff is for cy, not ada')
})
