import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { parseVoiceDesktopAction } from '../../../lib/voice/intent/parseVoiceDesktopAction'
import { createChats } from '../../chat/model/createChats'
import { normalizeVoiceSettings } from '../settings/voiceSettings'
import { createVoiceCommandRunner } from './commandRunner'
import { createVoiceFinalizationTracker } from './finalization'
import {
  describeMicrophoneCodeError,
  describeMicrophoneError,
  describeMicrophoneRecovery,
} from './microphone'
import { describeVoiceError } from './notices'
import { parseTeamLoopStart, parseVoiceTaskCommand, requestOf } from './spokenCommands'
import { createVoiceTasks } from './tasks'
import { createVoiceTranscriptMerger } from './transcript'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

test('pieces find their message by time and speaker, or by their item', () => {
  const merge = createVoiceTranscriptMerger('s')
  const live = (side: string, delta: string, start_ms: number) => ({
    type: `session.${side}_transcript.delta`,
    event_id: delta,
    delta,
    start_ms,
    end_ms: start_ms + 100,
  })
  const messages = [
    live('output', ' there', 200),
    live('input', 'Wait', 400),
    live('output', 'Hello', 0),
    live('output', 'Hello', 0),
    live('output', 'Yes?', 600),
    live('input', 'Later', 9000),
    { type: 'response.audio_transcript.delta', item_id: 'i', delta: 'Do' },
    { type: 'response.audio_transcript.done', item_id: 'i', transcript: 'Done.' },
  ].map(merge)
  expect(messages.map(message => message && `${message.id.at(-1)} ${message.text}`)).toEqual([
    '1  there',
    '2 Wait',
    '1 Hello there',
    null,
    '3 Yes?',
    '4 Later',
    '5 Do',
    '5 Done.',
  ])
})

test.each([
  ['acknowledged in time', 100, 1, { status: 'confirmed', confirmedBy: 'ack', checks: 0 }],
  ['acknowledged during a check', 4700, 1, { status: 'confirmed', confirmedBy: 'ack', checks: 1 }],
  ['closed at the backend', 1e6, 0, { status: 'confirmed', confirmedBy: 'backend', checks: 1 }],
  ['left open', 1e6, 1, { status: 'still_open', checks: 2 }],
  ['out of reach', 1e6, undefined, { status: 'check_failed', checks: 2 }],
])('an end that is %s', async (_, ackAfter, open, outcome) => {
  const tracker = createVoiceFinalizationTracker({
    check: () => new Promise(resolve => setTimeout(resolve, 500, { ok: open !== undefined, open })),
    onChange() {},
    autoCheckDelaysMs: [100, 100],
  })
  const id = tracker.begin()
  tracker.stop(id, 'user')
  setTimeout(tracker.event, ackAfter, id, 'session.closed')
  await wait(60_000)
  expect(tracker.attention()).toMatchObject({ ...outcome, cause: 'user' })
})

test('a conversation that the page before has left open is asked after', async () => {
  const check = vi.fn(async (_beganAt: number) => ({ ok: true, open: 0 }))
  const tracker = createVoiceFinalizationTracker({ check, onChange() {} })
  tracker.resume(7)
  await wait(60_000)
  expect(check.mock.calls).toEqual([[7]])
  expect(tracker.attention()).toMatchObject({ status: 'confirmed', confirmedBy: 'backend' })
})

test('every task has one result, also one that waits, fails or is called off', async () => {
  const main = createFakeMain()
  const chats = createChats(main.openWindow(1))
  const tasks = createVoiceTasks(chats)
  const chat = { projectId: 'p', threadId: 't' }
  const results: string[] = []
  const ask = (command: string) =>
    tasks.run(chat, command, command, text => results.push(`${command}: ${text}`))

  expect(await ask('water')).toMatch('The task has started on')
  expect(await ask('weed')).toMatch('queued behind')
  expect(tasks.status(chat)).toBe('Still working on: water')
  main.turns[0]!.say({ type: 'result', result: 'Watered.' })
  main.turns[0]!.end()
  await wait(100)
  expect(await ask('dig')).toMatch('queued behind')
  const projects = { find: () => undefined, state: { getState: () => ({}) } }
  const runCommand = createVoiceCommandRunner({ projects, tasks } as never)
  const say = (command: string) => runCommand(chat, { command, onLateResult() {} })
  const stop = () => say('Wait, I want you to stop it now!')
  expect(await say('So, are you done yet?')).toBe('Still working on: weed')
  expect(await stop()).toBe('Stopping the task.')
  await wait(60_000)
  expect(await stop()).toBe('No voice task is running.')
  expect(results).toEqual([
    'water: Watered.',
    'weed: The task was stopped.',
    'dig: I took the request out of the queue.',
  ])
  expect(tasks.status(chat)).toBe('No voice task is running.')
  chats.close()
})

test('work goes to the project that was named, also where a Mac’s disk keeps its accents apart', async () => {
  const list = [{ name: 'garden' }, { name: 'Ku\u0308che', path: '/kitchen' }]
  const projects = { find: () => list[0], state: { getState: () => ({ list }) } }
  const tasks = { run: async (_chat: object, _command: string, message: string) => message }
  const runCommand = createVoiceCommandRunner({ projects, tasks } as never)
  const asked = { command: 'Sort the recipes', targetProject: 'Küche', onLateResult() {} }
  expect(await runCommand({ projectId: 'p', threadId: 't' }, asked)).toContain('/kitchen')
})

test.each([
  ['Please stop the background task.', 'cancel'],
  ["What's my task status?", 'status'],
  ['is the task still running', 'status'],
  ['stop tasks', null],
  ['cancel the task now', null],
  ['Hey Nuvro, stop the task, please.', 'cancel'],
])('"%s" is %s', (sentence, command) => expect(parseVoiceTaskCommand(requestOf(sentence))).toBe(command))

test('a request that is taken out of the queue is not heard of again', async () => {
  const main = createFakeMain()
  const chats = createChats(main.openWindow(1))
  const tasks = createVoiceTasks(chats)
  const chat = { projectId: 'p', threadId: 't' }
  const onLateResult = vi.fn()
  void chats.send('typed', [], 'p', 't')
  await wait()
  expect(await tasks.run(chat, 'water', 'water', onLateResult)).toMatch('queued behind')
  expect(tasks.cancel(chat)).toBe('I took the request out of the queue.')
  expect(tasks.status(chat)).toBe('No voice task is running.')
  main.turns[0]!.end()
  await wait(60_000)
  expect(onLateResult).not.toHaveBeenCalled()
  chats.close()
})

test.each([
  ['start the team loop', { infinite: true }],
  ['Start the team loop for an hour.', { infinite: false, minutes: 60 }],
  ['turn on the team loop for 1 hour', { infinite: false, minutes: 60 }],
  ['start the team loop for twenty minutes', { infinite: false, minutes: 20 }],
  ['Could you start the team loop now?', { infinite: true }],
  ['run the team loop for half an hour', { infinite: false, minutes: 30 }],
  ['start the team loop for a while', null],
])('"%s" starts the loop: %j', (sentence, start) =>
  expect(parseTeamLoopStart(requestOf(sentence))).toEqual(start),
)

test.each([
  ['Okay, stop the team loop now.', { kind: 'orchestration_control', action: 'pause' }],
  ['What’s the team loop doing?', { kind: 'orchestration_status' }],
  ['Type stop the team loop.', { kind: 'type_text', text: 'stop the team loop' }],
  ['Hey Nuvro, clear the email field, please.', { kind: 'clear_browser_named_field', query: 'email' }],
])('the transcript "%s" is an action', (sentence, payload) =>
  expect(parseVoiceDesktopAction(requestOf(sentence))).toEqual({ payload }),
)

test('a failure is named by its likeliest cause', () => {
  const errors = [
    { message: 'Voice session failed (HTTP 401).' },
    { message: 'Over the daily limit' },
    { code: 'device_unavailable', message: 'No network card' },
    { code: 'network_error', message: '' },
    { message: 'Voice session failed (HTTP 503).' },
    { message: 'HTTP 4010' },
  ]
  expect(errors.map(error => describeVoiceError(error).kind)).toEqual([
    'auth',
    'credits',
    'mic',
    'network',
    'unknown',
    'unknown',
  ])
  const busy = describeMicrophoneError(new DOMException('Taken', 'NotReadableError'))
  expect(describeMicrophoneRecovery(busy)?.title).toBe('Microphone is busy')
  const unavailable = (message: string) =>
    describeMicrophoneCodeError({ code: 'device_unavailable', message }).status
  expect(['Could not start audio source', 'Requested device not found'].map(unavailable)).toEqual([
    'busy',
    'no_device',
  ])
})

test.each([
  [
    { speed: 1.52, nightDeepCadenceSec: 5, ambientMaxDelegatedJobs: 25, ambientQuietMinutes: 999 },
    { speed: 1.5, nightDeepCadenceSec: 15, ambientMaxDelegatedJobs: 20, ambientQuietMinutes: 180 },
  ],
  [
    { speed: 1.03, nightDeepCadenceSec: 0, ambientMaxDelegatedJobs: 0 },
    { speed: 1.05, nightDeepCadenceSec: 60, ambientMaxDelegatedJobs: 0 },
  ],
  [
    { speed: 'fast', voice: 'ash' },
    { speed: 1, voice: 'marin' },
  ],
  [{ nightDeepModel: 'o3-pro' }, { nightDeepModels: { claude: '', codex: 'o3-pro', nuvro: '' } }],
])('stored settings %j', (stored, settings) => expect(normalizeVoiceSettings(stored)).toMatchObject(settings))
