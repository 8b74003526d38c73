import { expect, test } from 'vitest'
import { fakeAcp } from '../../../../test/fakes/acp/fakeAcp'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { noAcpNeighbours } from '../../../../test/support/neighbours'
import { isPidAlive } from '../../base/process/processIdentity'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { NO_GIT_STATUS } from '../claude/foreignFolder'

const PATIENT = { timeout: 15_000 }

function devin(env = {}, { browser = noAcpNeighbours.browser, isTrusted = true } = {}) {
  const fake = fakeAcp()
  const { chat, needs } = enginesAtWork({ ...fake.env, ...env }, { acpNeighbours: { browser }, isTrusted })
  const begin = (message: string, start = {}) => chat({ message, ...start }, 'startDevinChat')
  async function talk(message: string, start = {}) {
    const turn = begin(message, start)
    await turn.over()
    return turn.events() as Record<string, unknown>[]
  }
  return { ...fake, needs, begin, talk }
}

test('a chat keeps its Devin, which is granted what it asks, until the model changes', PATIENT, async () => {
  const { talk, calls } = devin()
  const [init, answer] = await talk('asks', { model: 'swe-2' })
  const resume = init!.session_id
  expect(answer).toMatchObject({ content: 'Answered: allow_always' })
  expect((await talk('asks in vain', { resume })).slice(0, 3)).toMatchObject([
    { model: 'swe-2' },
    { blocks: [{ tool: 'Permission' }] },
    { results: [{ content: expect.stringMatching(/^Local Devin permission request cancelled/) }] },
  ])
  const resumed = await talk('hello', { model: 'swe-3', resume })
  expect(resumed.slice(0, 2)).toMatchObject([{ session_id: resume }, { content: 'You said: hello' }])
  const onlyWhatIsNew = { resume: 'gone', needsSession: true }
  expect(await talk('And then?', onlyWhatIsNew)).toEqual([{ error: SESSION_LOST }])
  expect(calls('initialize').map(({ args }) => args.join(' '))).toEqual([
    '--model swe-2 acp',
    '--model swe-3 acp',
    'acp',
  ])
  expect(calls('session/set_mode').map(({ params }) => params.modeId)).toEqual(['bypass', 'bypass', 'bypass'])
  await expect.poll(() => isPidAlive(calls()[0]!.pid), PATIENT).toBe(false)
})

test('a desk that begins a new conversation doesn’t go on in the session before', async () => {
  const { talk } = devin()
  const [[first], [second]] = [await talk('hello'), await talk('hello')]
  expect(second!.session_id).not.toBe(first!.session_id)
})

test('a stop before the process starts none, and a stop after it ends it', PATIENT, async () => {
  let stopFirst: (() => void) | undefined
  const browser = {
    async agentBrowserMcpServers() {
      stopFirst?.()
      await (stopFirst && first.over())
      return []
    },
  }
  const { begin, calls } = devin({}, { browser })
  const first = begin('hello', { model: 'never-started' })
  stopFirst = first.stop
  await first.over()
  expect(first.events()).toMatchObject([{ result: '[stopped by user]' }, 'end'])

  stopFirst = undefined
  const second = begin('goes silent')
  await second.heard('system_init')
  second.stop('user')
  await expect.poll(() => isPidAlive(calls()[0]!.pid), PATIENT).toBe(false)
  expect(second.events().slice(1)).toMatchObject([{ result: '[stopped by user]' }, 'end'])
  expect(calls('initialize')).toMatchObject([{ args: ['acp'] }])
})

test('in a folder that nobody trusts Devin is told to leave its settings out, and git what came during the chat', async () => {
  const { talk, calls, needs } = devin({}, { isTrusted: false })
  const [init] = await talk('hello')
  expect(calls('initialize')).toMatchObject([{ args: ['--respect-workspace-trust', 'true', 'acp'] }])
  needs.folderTrust.gitEnv = async () => NO_GIT_STATUS
  await talk('hello', { resume: init!.session_id })
  expect(calls('initialize')).toHaveLength(2)
})

test.each([
  ['crashes', {}, { error: 'Out of memory' }],
  ['fails', {}, { error: expect.stringMatching(/^Devin could not finish\./) }],
  [
    'talks for ever',
    {},
    { error: expect.stringMatching(/^Local Devin isn’t done: it has reached the longest/) },
  ],
  [
    'is signed out',
    { FAKE_ACP_QUIRK: 'signed out' },
    { error: 'Devin could not finish. Sign in to Devin again in a terminal.' },
  ],
  ['tests itself', { TARQUEN_FAKE_DEVIN: 'Yes' }, { type: 'text_delta', content: 'FAKE_DEVIN_OK', index: 0 }],
])('Devin that %s', async (message, env, event) => {
  expect(await devin(env).talk(message)).toContainEqual(event)
})
