import { expect, test } from 'vitest'
import { pickCachedMail } from '../mail/mailFacts'
import { cleanDraftBody } from './draftBody'
import { draftFirstName } from './draftFrame'
import { draftOptions, pickDraftCandidates, readDraftPlan } from './draftPlan'
import { readIntent } from './intentCheck'
import { mailBlock } from './mailBlock'
import { endAtSentence } from './modelText'

const NOW = Date.parse('2026-06-09T23:00Z')
const mail = (id: string, name: string, date: string, subject = id) => ({
  ...{ id, date, subject, snippet: 'Hello' },
  ...{ fromName: name, fromEmail: `${name.charAt(0)}@example.org` },
})
const factsOf = (views: object) => pickCachedMail({ views }, NOW, 'UTC')!
const view = (updatedAt: string, ...messages: object[]) => ({ updatedAt, messages })

test('the mail of all views is counted once and told in order', () => {
  const rent = mail('rent', 'Lee\u200b  &amp;lt;3', 'Tue, 9 Jun 2026 22:11:00 +0000 (UTC)')
  const block = mailBlock(
    factsOf({
      'a:inbox': view('2026-06-09T22:30Z', mail('odd', 'Sam', 'someday'), rent),
      'a:unread': view('2026-06-09T22:30Z', rent),
      'b:inbox': view('2026-06-09T09:00Z', mail('keys', 'Lee', '2026-06-01T08:00Z')),
    }),
  )
  expect(block).toEqual(
    expect.arrayContaining([
      '- Saved here: 3 emails.',
      '- Lee <3: 2 emails, 1 unread; newest from them: "rent", Tue, Jun 9, 2026, 10:11 PM',
      '- One other sender: 1 email.',
      '1. Tue, Jun 9, 2026, 10:11 PM | From: Lee <3 <L@example.org> | Subject: rent | unread | Hello',
      '3. someday | From: Sam <S@example.org> | Subject: odd | Hello',
    ]),
  )
})

test.each([
  ['09T09:00', '09', '1 as of the last sync at 9:00 AM, the newest is'],
  ['09T09:00', '01', '0. No new mail today as of the last sync at 9:00 AM.'],
  ['08T18:00', '09', 'Some mail folders on this Mac were last synced Jun 8,'],
  ['08T18:00', '01', '0 here. Mail on this Mac was last synced Jun 8,'],
])('today rests on the oldest sync: %s, with mail of June %s', (oldest, day, text) => {
  const one = mail('one', 'Lee', `2026-06-${day}T08:00Z`)
  const facts = factsOf({ inbox: view('2026-06-09T22:00Z', one), unread: view(`2026-06-${oldest}Z`, one) })
  expect(mailBlock(facts).find(line => line.startsWith('- Emails from today (Tue, Jun 9): '))).toContain(text)
})

test("a sender's newer mail is the candidate, and the chips offer the older too", () => {
  const facts = factsOf({
    inbox: view(
      '',
      mail('a', 'Sam', '2026-06-03', 'About Lee'),
      mail('b', 'Lee', '2026-06-02'),
      mail('c', 'Lee', '2026-06-01'),
    ),
  })
  const candidates = pickDraftCandidates("reply to Lee's mail", facts)
  expect(candidates.map(({ id }) => id)).toEqual(['b', 'a'])
  expect(draftOptions('reply to Lee', facts, candidates[0]!).map(({ id }) => id)).toEqual(['b', 'c'])
  const plans = ['**DRAFT 2** | "say no."', 'email #3 — decline', '1', 'DRAFT 2 decline', 'DRAFT 9 | yes']
  expect(plans.map(line => readDraftPlan(line, facts.replyable))).toEqual([
    { pick: 1, instruction: 'say no' },
    { pick: 2, instruction: 'decline' },
    { pick: 0, instruction: '' },
    null,
    null,
  ])
})

test.each([
  ['Maya Okafor', 'm@x.org', 'Maya'],
  ['Maya', 'maya@x.org', 'Maya'],
  ['Figs', 'tom@x.org', ''],
  ['Dr. Patel', 'patel@x.org', ''],
  ['Smile Clinic', 'smile@x.org', ''],
  ['Maya Okafor', 'no-reply@x.org', ''],
])('%s <%s> is greeted as "%s"', (name, address, first) =>
  expect(draftFirstName({ name, address })).toBe(first),
)

test.each([
  ['Hi Maya,\n\nthursday works for me.\n\nBest regards,\nAnn', 'Thursday works for me.'],
  ['Good evening Ms. Okafor, I will come.', 'I will come.'],
  ['Dear hiring manager,\n\nthank you for the call today.', 'Thank you for the call today.'],
  ['Dear Maya thank you for the invitation.', 'Dear Maya thank you for the invitation.'],
  ['Hey no problem, see you on Friday at noon.', 'Hey no problem, see you on Friday at noon.'],
  ['Good afternoon works better than noon.', 'Good afternoon works better than noon.'],
  ['Thanks!', 'Thanks!'],
  ['That is fine with me. Kind regards, Ann van Lee.', 'That is fine with me.'],
  ['See you at noon then. Thanks, Ann\n', 'See you at noon then.'],
  [
    'Yes.\n\nThanks again!\nI will bring the wine along.\n— Olni',
    'Yes.\n\nThanks again!\nI will bring the wine along.',
  ],
])('nothing that is shown of %j is taken back', (written, body) => {
  const clean = (length: number, final: boolean) =>
    cleanDraftBody(written.slice(0, length), { final, names: ['Ann van Lee', 'Ann'] })
  expect(clean(written.length, true)).toBe(body)
  for (let length = 0; length <= written.length; length++)
    expect(body.startsWith(clean(length, false))).toBe(true)
})

test.each([
  ['One. "Two!" Three is cu', 'One. "Two!"'],
  ['Do this:\n1. rent\n2. keys\n3. cal', 'Do this:\n1. rent\n2. keys'],
  ['No end at all ', 'No end at all'],
])('a capped %j ends as %j', (said, whole) => expect(endAtSentence(said)).toBe(whole))

test.each([
  ['\n**ask**', { write: false, to: '', what: '' }],
  ['OPEN | `Google Chrome`. | now', { write: false, open: true, target: 'Google Chrome' }],
  ['Write | "Lee" | rent comes Friday.', { write: true, to: 'Lee', what: 'rent comes Friday' }],
  ['OPEN', null],
  ['ASKING', null],
])('the intent in %j', (answer, intent) => expect(readIntent(answer)).toEqual(intent))
