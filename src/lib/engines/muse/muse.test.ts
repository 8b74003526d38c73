import { mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeMuse } from '../../../../test/fakes/muse/fakeMuse'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createTurnReceipts } from '../../threads/turnReceipts'
import { readMuseKey, saveMuseConnection } from './museKey'
import { createMuseLane } from './museLane'

async function museAtWork({ key = 'secret-key', turnLimitMs = 60_000 } = {}) {
  const service = await startFakeMuse()
  onTestFinished(service.close)
  const { chat, needs, engines, addLane, telemetry } = enginesAtWork({ MODEL_API_KEY: key })
  const written: unknown[] = []
  const lane = createMuseLane({
    ...needs,
    settings: { museUrl: service.url },
    chatFolder: engines.chatFolder,
    receipts: createTurnReceipts({
      receiptsFolder: '/receipts',
      queueFileWrite: async (_, text) => void written.push(JSON.parse(String(text))),
      logTelemetry: needs.logTelemetry,
      sendChatEvent: needs.chat.sendChatEvent,
      showInternalReceipts: false,
    }),
    members: {
      withMemberBriefing: async message => ({
        outboundMessage: `Be Ada.\n---\n${message}`,
        memberSlug: 'ada',
      }),
    },
    turnLimitMs,
  })
  addLane(lane)
  const ask = (message: string, more = {}) => chat({ message, ...more }, 'startMuseChat')
  return { ask, service, written, telemetry }
}

test('an answer streams in, and its counts are on record without the key', async () => {
  const { ask, service, written, telemetry } = await museAtWork()
  const turn = ask('Grüße')
  await turn.over()
  expect(turn.events()[0]).toMatchObject({ type: 'system_init', session_id: null, model: 'muse-spark-1.1' })
  expect(turn.events().slice(-2)).toEqual([
    { type: 'result', result: 'You said: Grüße', session_id: null },
    'end',
  ])
  expect(service.asked).toMatchObject([
    {
      authorization: 'Bearer secret-key',
      body: { stream: true, messages: [{ content: 'Be Ada.\n---\nGrüße' }] },
    },
  ])
  expect(turn.ends()).toMatchObject([{ ok: true, total_tokens: 12 }])
  expect(written).toMatchObject([{ status: 'ok', model: 'meta:muse-spark-1.1', usage: { prompt_tokens: 7 } }])
  expect(JSON.stringify([telemetry, written])).not.toContain('secret-key')
})

test.each([
  ['hello', { key: ' ' }, 'Muse key missing. Add api_key to ~/.nuvro/muse.json.'],
  ['hello', { key: 'wrong' }, 'Muse request failed (HTTP 401).'],
  ['breaks off', {}, 'Muse stream ended before completion. Please try again.'],
  ['tells of an error', {}, 'Muse request failed. Please try again.'],
  ['garbles', {}, 'Muse request failed. Please try again.'],
  ['sleeps', { turnLimitMs: 100 }, 'Muse timed out after 300 seconds.'],
])('"%s" with %j fails', async (message, setting, error) => {
  const { ask, written } = await museAtWork(setting)
  const turn = ask(message)
  await turn.over()
  expect(turn.events().at(-1)).toEqual({ error })
  expect(turn.ends()).toMatchObject([{ ok: false }])
  expect(written).toMatchObject([{ status: 'error', success: false }])
})

test('a stop ends the turn, and a folder that is not approved begins none', async () => {
  const { ask, written } = await museAtWork()
  const turn = ask('sleeps')
  await turn.heard('text_delta')
  turn.stop()
  await turn.over()
  expect(turn.events().slice(-2)).toMatchObject([{ result: '[stopped by user]' }, 'end'])

  const refused = ask('hello', { cwd: '/etc' })
  await refused.over()
  expect(refused.events()).toEqual([{ error: 'Working directory is not an approved project folder.' }])
  expect(written).toMatchObject([{ status: 'interrupted' }])
})

test('a key is saved for its owner alone, beside what the file holds, and never through a link', async () => {
  const home = temporaryFolder()
  const file = join(home, '.nuvro/muse.json')
  mkdirSync(join(home, '.nuvro'))
  writeFileSync(file, '{"api_key":"old","theme":"dark"}', { mode: 0o644 })
  await saveMuseConnection(home, ' new ')
  for (const key of ['a\nb', ' ', 'k'.repeat(8193), 7])
    await expect(saveMuseConnection(home, key)).rejects.toThrow('Enter a valid API key.')
  expect(readFileSync(file, 'utf8')).toBe('{"api_key":"new","theme":"dark"}')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect([' ', 'mine'].map(MODEL_API_KEY => readMuseKey(home, { MODEL_API_KEY }))).toEqual(['new', 'mine'])

  const [linkedFolder, linkedFile] = [temporaryFolder(), temporaryFolder()]
  symlinkSync(join(home, '.nuvro'), join(linkedFolder, '.nuvro'))
  mkdirSync(join(linkedFile, '.nuvro'))
  symlinkSync(file, join(linkedFile, '.nuvro/muse.json'))
  for (const other of [linkedFolder, linkedFile])
    await expect(saveMuseConnection(other, 'key')).rejects.toThrow('cannot be a link.')
})
