import { expect, test } from 'vitest'
import { openChat } from './openChat'
import { claudeCode, codex } from './realEngines'

const claudeFailed = 'Claude could not finish. Try again, or pick another model.'
const codexFailed = 'Codex could not finish. Try again, or pick another model.'

/** By the person's message: the line that they read then, and what the log keeps of the engine's own words. */
test.each([
  [
    'Claude Code',
    claudeCode,
    {
      'Too many of us?': [claudeFailed, '529 Overloaded'],
      'Am I signed in?': [/^Local Claude is not ready .* run claude auth login/, 'Invalid API key'],
      'Are you there?': [claudeFailed, 'API Error: Connection'],
    },
  ],
  [
    'Codex',
    codex,
    {
      'Too many of us?': [codexFailed, 'at capacity'],
      'Am I signed in?': [/^Codex could not finish\. Sign in to Codex again/, '401 Unauthorized'],
      'Are you there?': [codexFailed, 'stream disconnected'],
    },
  ],
])('what its models fail at, %s tells, and the chat goes on', async (_, engine, failures) => {
  const { talk, endOf } = await openChat(engine, {
    'Too many of us?': [{ refuses: 'overloaded' }],
    'Am I signed in?': [{ refuses: 'wrong key' }],
    'Are you there?': [{ says: 'Of course I ' }, 'breaks off'],
    'And now?': [{ says: 'All is well.' }],
  })
  for (const [message, [line, detail]] of Object.entries(failures)) {
    const reply = await talk(message)
    expect(reply.error).toMatch(line!)
    const errorDetail = expect.stringContaining(detail as string)
    expect(await endOf(reply)).toMatchObject({ error: reply.error, errorDetail })
  }
  expect(await talk('And now?')).toMatchObject({ says: 'All is well.' })
})
