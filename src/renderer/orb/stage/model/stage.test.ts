import { beforeEach, expect, test, vi } from 'vitest'
import type { DovuvuruOptions } from '../../dovuvuruTurn'
import { createStage, movesOnShow } from './stage'
import { onStageKey } from './stageKeys'

const stored = new Map<string, string>()
vi.stubGlobal('localStorage', { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored) })
beforeEach(() => stored.clear())

async function visit(now = 0) {
  const turns: (DovuvuruOptions & { prompt: string; end(reply: string | Error): Promise<void> })[] = []
  const logged: string[] = []
  const stage = createStage({
    project: { id: 'p', path: '/p' },
    now: () => now,
    bridge: {
      getOrbContext: () => Promise.reject(new Error('gone')),
      recordOrbChoice: () => Promise.reject(new Error('gone')),
      getGmSnapshot: vi.fn(),
      recordDovuvuruParkedTelemetry: async ({ kind }) => ({ ok: logged.push(kind) > 0 }),
    },
    sendDovuvuruMessage: (prompt, options) =>
      new Promise((resolve, reject) => {
        const end = async (reply: string | Error) => (reply instanceof Error ? reject(reply) : resolve(reply))
        turns.push({ ...options, prompt, end })
      }),
  })
  const close = stage.open()
  const line = () => stage.dialogue.state.getState().line?.text
  await vi.waitUntil(line, { interval: 1 })
  const press = (...keys: string[]) => keys.map(key => onStageKey(stage, key))
  const moves = () => movesOnShow(stage.state.getState()).map(({ label }) => label)
  function ask(words: string) {
    stage.dialogue.setFreeText(words)
    stage.chooseOrbMove(undefined, 'text')
    return turns.at(-1)!
  }
  return { ...stage, turns, logged, close, line, press, moves, ask }
}

test('a quick answer comes at once, and go accepts its offer in the background, from where it comes back late', async () => {
  const { turns, line, press, moves, ask, dialogue } = await visit()
  expect([line(), press('7'), turns]).toEqual(['Good to see you.', [undefined], []])
  const question = ask('x'.repeat(50))
  expect([question.background, moves()]).toEqual([undefined, []])
  await question.end('Sow beans. Want me to start?\nOPTIONS: ["ship it","wait"]')
  expect([line(), moves()]).toEqual(['Sow beans.', ['go', 'ship it', 'wait', 'plan today', 'one move']])

  press('Enter', 'Enter', 'Enter', 'Enter')
  const label = `go: ${'x'.repeat(43)}…`
  expect(turns[1]).toMatchObject({
    prompt: 'go',
    background: true,
    label,
    history: [{ a: 'Sow beans. Want me to start?' }],
  })
  press('ArrowDown', 'Enter')
  await turns[1]!.end('')
  expect([turns[2]?.label, line(), dialogue.state.getState().queue]).toEqual([
    'wait',
    `back with "${label}":`,
    ['Done.'],
  ])
})

test.each([
  ['types', 'h'],
  ['has folded the dialogue', 'Escape'],
  ['waits for another answer', '2'],
])('an answer is parked while the person %s, and is opened once at the next visit', async (_, key) => {
  const first = await visit()
  await first.ask('Hello').end('Hi.\nOPTIONS: ["sow"]')
  first.press('1', key)
  await first.turns[1]!.end('Sown. Shall I water them?')
  expect([first.state.getState().notice, first.logged.at(-1)]).toEqual(['sow is ready', 'orb_parked'])
  expect((await visit(48 * 3_600_000)).moves()).not.toContain('sow')

  const { line, press, turns } = await visit()
  expect(line()).toBe('One answer came back while you were away.')
  press('1')
  expect([line(), stored.get('tarquen.dovuvuru.parked.p')]).toEqual(['Sown.', '[]'])
  press('1')
  expect(turns[0]).toMatchObject({ label: 'go: sow', history: [{ q: 'sow' }] })
})

test('two windows of one project keep each other’s answers', async () => {
  const windows = [await visit(), await visit()]
  for (const { ask, press } of windows) {
    await ask('Hello').end('Hi.\nOPTIONS: ["sow"]')
    press('1', 'h')
  }
  for (const { turns } of windows) await turns[1]!.end('Sown.')
  expect((await visit()).line()).toBe('Two answers came back while you were away.')
})

test('a move in flight is not sent twice, but can be tried again after it failed', async () => {
  const { turns, press, ask, logged, state } = await visit()
  await ask('Hello').end('OPTIONS: ["sow"]')
  press('1', '1')
  expect([turns.length, logged.at(-1)]).toEqual([2, 'orb_duplicate_blocked'])
  await turns[1]!.end(new Error('no engine'))
  expect(state.getState().error).toContain('no engine')
  press('1')
  expect(turns).toHaveLength(3)
})

test("the engine's own deck wins, and its mission is sent only when confirmed", async () => {
  const { turns, line, press, moves, ask } = await visit()
  const turn = ask('Hello')
  turn.onServerOptions?.([{ id: 'm', label: 'dig', message: 'Dig the bed', confirm: 'Dig?', lane: 'pro' }])
  await turn.end('Shall I?\nOPTIONS: ["sow"]')
  expect(moves()).toEqual(['dig', 'plan today', 'one move', 'what moved'])
  press('1', '2', '1')
  expect([line(), moves(), turns.length]).toEqual(['Dig? · pro', ['send it', 'back'], 1])
  press('1')
  expect(turns[1]).toMatchObject({
    background: true,
    label: 'dig',
    prompt: expect.stringContaining('Dig the bed'),
  })
})

test('what comes back to a stage that was left waits for the next visit, a failure too', async () => {
  const first = await visit()
  await first.ask('Hello').end('Hi.\nOPTIONS: ["sow","water"]')
  first.press('1', '2')
  first.close()
  await first.turns[1]!.end('Sown.')
  const second = await visit()
  expect([second.line(), second.moves()[0]]).toEqual(['One answer came back while you were away.', 'sow'])

  await first.turns[2]!.end(new Error('no engine'))
  expect(second.state.getState().notice).toBe('water is ready')
  second.press('2')
  expect(second.line()).toContain('no engine')
})
