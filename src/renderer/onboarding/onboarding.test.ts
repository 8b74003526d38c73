import { expect, test } from 'vitest'
import type { CliReadiness, Project } from '../../types'
import type { OutgoingMessage } from '../chat/model'
import type { Workbench } from '../frame'
import { answeringEngine } from './answeringEngine'
import { resolveCommandIntent } from './command'
import {
  firstMeetingBlock,
  firstMeetingStep,
  newFirstMeeting,
  readFirstMeeting,
} from './meeting/firstMeeting'
import { worldPersona } from './meeting/worldPersona'
import { readQueuedTalkFirstMessage, routeTalkFirstTarget } from './signInQueue/queuedMessage'
import { queueUntilSignIn } from './signInQueue/signInQueue'

const holding = (value: unknown) => ({ read: () => JSON.stringify(value), write() {} })

test.each([
  ['ann', 'Good to meet you, Ann.'],
  ["Hi, I'm Zoë!", 'Good to meet you, Zoë.'],
  ['Hiro', 'Good to meet you, Hiro.'],
  ['hello', 'Good to meet you.'],
  ['Plan my week for me', 'Straight to it. I like that.'],
])('asked for their name, a person says "%s"', async (answer, reply) => {
  expect((await firstMeetingStep(newFirstMeeting(), answer)).beats[0]!.text).toContain(reply)
})

test('worlds are told by their words', () => {
  const worlds = ['I run a small agency', 'software', 'gardening', 'I run a company']
  expect(worlds.map(world => worldPersona(world).id)).toEqual(['team', 'coding', 'other', 'company'])
})

test.each([
  ['the engine of the chat', { claude: { ok: true } }, 'claude'],
  ['it too, as long as nobody knows whether it is there', {}, 'claude'],
  ['another that is ready', { claude: { ok: false }, codex: { ok: true } }, 'codex'],
  ['the cloud where none is', { claude: { ok: false }, codex: { ok: false } }, 'nuvro2-fast'],
])('a newcomer is answered by %s', (_, readiness, expected) => {
  const state = (value: object) => ({ state: { getState: () => value } })
  const workbench = {
    chats: state({ backendByThread: {} }),
    engines: state({ readiness, defaults: { backend: 'claude' }, cloud: { signedIn: false } }),
  } as unknown as Workbench
  expect(answeringEngine(workbench, { threadId: 't', options: {} } as OutgoingMessage)).toBe(expected)
})

test('without an engine, the tools are offered before the first turn', async () => {
  const missing = { ok: false, status: 'missing' }
  const readiness = { claude: missing, codex: { ...missing, auth: false } } as CliReadiness
  const broken = () => Promise.reject(new Error())
  let state = newFirstMeeting()
  const say = async (answer: string) => {
    const step = await firstMeetingStep(state, answer, readiness, {
      copyText: broken,
      refreshLocalCli: broken,
    })
    state = step.state
    return step
  }
  await say('Ann')
  await say('wine')
  const { beats } = await say('Plan the harvest')
  expect(beats[0]!.options!.map(({ id }) => id)).toEqual([
    'helper_check_claude',
    'helper_copy_claude',
    // It is there, and only lacks its sign-in.
    'helper_check_codex',
    'helper_skip',
  ])
  expect((await say('Copy Claude Code install command')).beats[0]!.text).toContain('npm install')
  expect((await say('Check Claude Code')).state.helperChecks).toEqual({ claude: 'unknown' })
  expect(firstMeetingBlock(state)).toBe('')
  expect(await say('Skip')).toMatchObject({ action: 'first-turn', firstTurnText: 'Plan the harvest' })
  expect(firstMeetingBlock(state)).toMatch(/meeting Ann .*\n.*words: wine\.\n.*week: Plan the harvest\./)
})

test('what is stored is read tolerantly', () => {
  expect(readFirstMeeting(holding({ step: 'dance' }))?.step).toBe('name')
  expect(readFirstMeeting(holding({ step: 3 }))).toBeUndefined()
  const place = { projectId: 'p', threadId: 't' }
  expect(readQueuedTalkFirstMessage(holding({ ...place, attachments: [{}] }))).toBeUndefined()
  expect(
    readQueuedTalkFirstMessage(
      holding({ ...place, modelText: ' ', attachments: [{ path: '/a/b.txt', sizeBytes: -1 }] }),
    ),
  ).toEqual({
    ...place,
    text: '',
    queuedAt: 0,
    attachments: [{ path: '/a/b.txt', name: 'b.txt' }],
  })
})

const projects = ['a', 'b', 'Ku\u0308che'].map(
  (id): Project => ({ id, kind: 'local', path: `/${id}`, name: id, addedAt: 1 }),
)

test('a waiting message whose project is gone goes to the desk in the open one', () => {
  const route = (projectId: string) =>
    routeTalkFirstTarget({ projectId, threadId: 't', teamMember: 'Ada' }, projects, { openProjectId: 'b' })
  expect(route('a')).toMatchObject({ projectId: 'a', threadId: 't' })
  expect(route('gone')).toMatchObject({ projectId: 'b', threadId: 'desk_b_team_ada' })
})

test('what has waited behind a reply is not for the next person to send', async () => {
  const bridge = { onNuvroAuthCode() {}, onNuvroAuthRejected() {} }
  const message = { text: 'Pay Rosa', options: { isUnattended: true } }
  const queueing = queueUntilSignIn({ bridge } as never, 'nuvro2-fast', message as OutgoingMessage)
  await expect(queueing).rejects.toThrow('The message waits in its chat.')
})

test.each([
  ['Open settings.', ['settings']],
  ['switch to b project', ['b']],
  ['start a new session in b', ['b']],
  ['switch to Küche project', ['Ku\u0308che']],
  ['open settings.json and fix it', []],
])('"%s" is a command, or work', (sentence, done) => {
  const did: string[] = []
  const context = {
    projects,
    activeProjectId: 'a',
    addFolder() {},
    openSettings: () => did.push('settings'),
    newChat: (id: string) => did.push(id),
  }
  resolveCommandIntent(sentence, context)?.run?.()
  expect(did).toEqual(done)
})
