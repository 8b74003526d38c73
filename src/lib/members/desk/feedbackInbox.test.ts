import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { inboxOf } from '../../pains/handoff/inbox'
import { memberFeedbackInboxPath, writeMemberFeedbackInbox } from './feedbackInbox'

test("what the person asks and what a member is handed at the same time are both in the member's inbox", async () => {
  const root = temporaryFolder()
  const file = memberFeedbackInboxPath(root, 'ada')
  const rounds = Array.from({ length: 10 }, (_, round) => round)
  await Promise.all(
    rounds.flatMap(round => [
      writeMemberFeedbackInbox(file, `Water bed ${round}.`),
      inboxOf(root, 'ada').insert({ tag: `[pain:${round}]`, line: `- [ ] Mend it [pain:${round}]` }),
    ]),
  )
  const text = readFileSync(file, 'utf8')
  const missing = rounds
    .flatMap(round => [`Water bed ${round}.`, `[pain:${round}]`])
    .filter(line => !text.includes(line))
  expect(missing).toEqual([])
})
