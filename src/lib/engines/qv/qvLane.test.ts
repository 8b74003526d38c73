import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { createTurnReceipts } from '../../threads/turnReceipts'
import { createEnginePrograms } from '../engineProgram'
import { createQvLane } from './qvLane'
import { buildQvStreamArgs } from './qvProgram'
import { spawnQvStreamTurn } from './qvTurn'
import { stateRootIn } from './stateFolder'

const TARQUEN_QV_BIN = fileURLToPath(new URL('../../../../test/fakes/qv/qv.js', import.meta.url))
const PRINT = ['--print', '--output-format', 'stream-json']

function qvAtWork() {
  const atWork = enginesAtWork()
  const { engines, home, requests, road } = atWork
  const receipts = createTurnReceipts({
    ...road,
    ...road.chatTurns,
    receiptsFolder: home,
    queueFileWrite: async () => {},
    showInternalReceipts: false,
  })
  const findQv = async () => TARQUEN_QV_BIN
  const stateRoot = stateRootIn(home)
  road.addLane(
    createQvLane({
      ...{ ...engines, env: { HOME: home }, stateRoot },
      ...{ chat: road.chatTurns, requests, receipts, findQv },
    }),
  )
  return atWork
}

test.each([
  [{ lane: 'Max', model: 'sonnet', maxTurns: 2.5 }, '--max'],
  [{ model: 'nuvro:pro', route: 'cloud', planMode: true }, '--model nuvro:pro --cloud --plan'],
  [{ continueSession: true, resumeSessionId: 's1', route: 'moon' }, '--pro --continue'],
  [
    { bypassPermissions: true, resumeSessionId: 's1', maxTurns: 3, allowedTools: ['a', 'b'] },
    '--pro --dangerously-skip-permissions --resume s1 --max-turns 3 --allowedTools a,b',
  ],
])('%j is asked with %s, and words like an option stay words', (options, flags) => {
  expect(buildQvStreamArgs({ ...options, prompt: '--plan' })).toEqual([
    ...flags.split(' '),
    ...PRINT,
    '\n--plan',
  ])
})

test('a turn passes on what the tool prints, and keeps its receipt back', async () => {
  const { chat, telemetry } = qvAtWork()
  const turn = chat({ message: 'tells its arguments', lane: 'turbo' }, 'startQvChat')
  await turn.over()
  const content = JSON.stringify(['--pro', ...PRINT, 'tells its arguments'])
  expect(turn.events()).toMatchObject([{ type: 'system_init' }, { content }, { type: 'result' }, 'end'])
  expect(telemetry).toMatchObject([{ kind: 'turn_receipt', source: 'qv_cli', status: 'ok', threadId: 't1' }])
})

test.each([
  [{ message: 'crashes' }, 'Out of credits.'],
  [{ message: 'gives up' }, 'No way.'],
  [{ message: 'x'.repeat(3_000_000) }, expect.stringContaining('too long for qv')],
  [{ cwd: '/' }, 'Working directory is not an approved project folder.'],
  [{ resumeSessionId: 'cleared', needsSession: true }, SESSION_LOST],
])('a turn that fails says why (%#)', async (start, error) => {
  const turn = qvAtWork().chat(start, 'startQvChat')
  await turn.over()
  expect(turn.events().at(-1)).toEqual({ error })
})

test('a stop ends the turn without a marker', async () => {
  const turn = qvAtWork().chat({ message: 'goes silent' }, 'startQvChat')
  await turn.heard('system_init')
  turn.stop('user')
  await turn.over()
  expect(turn.events()).toMatchObject([{ type: 'system_init' }, 'end'])
})

test('a tool that takes too long is ended', async () => {
  const programs = createEnginePrograms()
  let exit: Promise<unknown> | undefined
  const start: typeof programs.start = (...what) => {
    const program = programs.start(...what)
    exit = program.exit
    return program
  }
  const run = { qvBin: TARQUEN_QV_BIN, prompt: 'goes silent', cwd: '/', env: {}, timeoutMs: 600 }
  const outcome = await spawnQvStreamTurn(
    { start },
    { ...run, signal: new AbortController().signal, onEvent() {} },
  )
  expect(outcome).toEqual({ ok: false, error: 'qv stream timed out after 1s' })
  expect(await exit).not.toBe(0)
})
