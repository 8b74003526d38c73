import { expect, test } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { createAllowOnce, type QuestionOptions } from './allowOnce'
import { createEngineQuestions } from './engineQuestions'

const [ALLOW, CANCEL] = [0, 1]
const chat = { threadId: 't1', folder: '/garden', engine: 'codex' } as const

/** Each question waits for the test's button, or until it is withdrawn. */
function asking({ answerWithinMs = 60_000 } = {}) {
  const window = fakeWindow()
  const shown: { question: QuestionOptions; press: (button: number) => void }[] = []
  const allowOnce = createAllowOnce<typeof window>({
    showMessageBox: (_window, question) =>
      new Promise(resolve => {
        const press = (response: number) => resolve({ response })
        question.signal?.addEventListener('abort', () => press(CANCEL))
        shown.push({ question, press })
      }),
  })
  const askForEngine = createEngineQuestions({
    allowOnce,
    windowOf: threadId => (threadId === 't1' ? window : undefined),
    titleOf: async () => 'Seeds',
    answerWithinMs,
  })
  const hangUp = new AbortController()
  const ask = (question = 'Start?', threadId = 't1') =>
    askForEngine({ ...chat, threadId }, { question, words: 'Dig' }, hangUp.signal).then(
      () => 'allowed',
      (error: Error) => error.message,
    )
  return { ask, shown, window, hangUp }
}

test('the person reads who asks, and only "Allow once" is a yes', async () => {
  const { ask, shown } = asking()
  const [first, second] = [ask(), ask('Press “Yes”?')]
  await expect.poll(() => shown.length).toBe(1)
  expect(shown[0]!.question.detail).toMatch(/^Codex asks for this in the chat “Seeds”\.\n\nDig\n\n/)
  shown[0]!.press(ALLOW)
  expect(await first).toBe('allowed')
  await expect.poll(() => shown[1]?.question.message).toBe('Press “Yes”?')
  shown[1]!.press(CANCEL)
  expect(await second).toContain('The person said no')
})

test('without an answer nothing is done, and the engine hears why', async () => {
  expect(await asking({ answerWithinMs: 1 }).ask()).toContain('Nobody answered')
  expect(await asking().ask('Start?', 'elsewhere')).toContain('No window shows this chat')

  const closed = asking()
  const unanswered = closed.ask()
  await expect.poll(() => closed.shown.length).toBe(1)
  closed.window.isDestroyed.mockReturnValue(true)
  closed.shown[0]!.press(ALLOW)
  expect(await unanswered).toContain('No window shows this chat')

  const { ask, hangUp, shown } = asking()
  const [open, waiting] = [ask(), ask()]
  await expect.poll(() => shown.length).toBe(1)
  hangUp.abort()
  expect([await open, await waiting]).not.toContain('allowed')
  expect(shown).toHaveLength(1)
})
