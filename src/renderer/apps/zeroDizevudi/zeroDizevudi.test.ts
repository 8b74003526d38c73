import { expect, test, vi } from 'vitest'
import { campaignRecord, missionRecord } from '../../../../test/fakes/nuvro/campaignRecord.js'
import type { CampaignActivity, CampaignDetail } from '../../../types'
import {
  type Conversation,
  clearStuckConversation,
  keepGoingConversation,
  oneOnOneConversation,
  runTestConversation,
  townLabConversation,
} from './dialogue/conversations'
import { createDialogue, DialogueCancelled } from './dialogue/dialogue'
import { goalAcknowledgement } from './dialogue/newCampaign'
import { splitDialoguePages } from './dialogue/pages'
import { campaignStatusLine } from './dialogue/statusLine'
import { labScene } from './lab/labScene'
import { type CampaignRequest, createCampaigns } from './model/campaigns'

const running = missionRecord({ id: 'm2', status: 'running' })
const note: CampaignActivity = { who: 'lab-rat', kind: 'note', text: 'Writing notes', at: '10:00' }

const viewOf = (campaign: object, fields: object = {}) =>
  ({
    ok: true,
    campaign: campaignRecord(campaign),
    working: false,
    activity: [],
    missions: [],
    stopped: null,
    ...fields,
  }) as unknown as CampaignDetail

test.each([
  [
    { state: 'paused', missions: [running] },
    {},
    'Builder: A mission looks stuck. Clear it, then Keep going.',
    'exp',
  ],
  [{ state: 'done', stop_reason: 'stopped' }, {}, 'Builder: This campaign is closed.', 'con'],
  [{ state: 'out_of_budget' }, {}, 'Builder: We hit the spending cap. Spent $0 of $20.', 'hyp'],
  [{}, { working: true, activity: [note] }, 'Lab rat: Writing notes', 'note'],
  [
    { missions: [missionRecord(), running] },
    { working: true },
    'Builder: Mission 2 is running. Working on it.',
    'exp',
  ],
  [{ missions: [missionRecord()] }, { working: true }, 'Builder: Planning the next mission.', 'res'],
  [{}, { stopped: 'It broke.', activity: [note] }, 'Builder: It broke. Spent $0 of $20.', 'hyp'],
  [{ missions: [missionRecord()] }, {}, 'Builder: Resting after 1 mission. Spent $0 of $20.', 'note'],
])('what is said, and in which room (%#)', (campaign, fields, said, room) => {
  const view = viewOf(campaign, fields)
  const { speaker, text } = campaignStatusLine({ ok: true }, view)
  expect([`${speaker}: ${text}`, labScene(view.campaign, view.working, view.activity).room]).toEqual([
    said,
    room,
  ])
})

test.each([
  ['', ['']],
  [`“${'a'.repeat(30)}.” ${'b'.repeat(30)}! Yes.`, [`“${'a'.repeat(30)}.”`, `${'b'.repeat(30)}! Yes.`]],
  [`${'a'.repeat(45)} ${'b'.repeat(60)}`, ['a'.repeat(45), 'b'.repeat(50), 'b'.repeat(10)]],
])('the pages of %j', (text, pages) => {
  expect(splitDialoguePages(text, 50)).toEqual(pages)
})

test.each([
  ['why it wilts', 'A real question.'],
  ['Fix it, can we? ', 'A real question.'],
  ['Speed it up', 'Something to make happen.'],
  ['whyever not', 'Got it.'],
])('the goal %j', (goal, beginning) => {
  expect(goalAcknowledgement(goal).startsWith(beginning)).toBe(true)
})

/** Runs a conversation with a person who gives these answers in turn. */
async function converse(
  conversation: Conversation,
  replies: (string | number)[],
  answers: Record<string, object>,
) {
  const request = vi.fn(async (op: string, fields: object) => ({ ok: true, ...fields, ...answers[op] }))
  const dialogue = createDialogue(request as CampaignRequest)
  const said: string[] = []
  dialogue.state.subscribe(({ line }) => {
    if (!line || line.mode === 'busy') return
    said.push(line.text)
    queueMicrotask(() => dialogue.answer(replies.shift() ?? ''))
  })
  await conversation(dialogue.session(), campaignRecord())
  return { said, sent: request.mock.calls }
}

test.each([
  [
    runTestConversation,
    [],
    {
      judge: {
        checks: [
          { ok: true, text: 'A' },
          { ok: false, text: 'B' },
        ],
      },
    },
    'It still fails. Still to do:\n• B',
  ],
  [townLabConversation, ['', 1], { 'world-lab': { slug: 'acme' } }, 'Done. Showing at acme, open to anyone.'],
  [clearStuckConversation, [0], { control: { cleared: 0 } }, 'Cleared 0 stuck missions.'],
  [clearStuckConversation, [0], { control: { ok: false, error: 'No.' } }, 'It didn’t clear: No.'],
])('the last word of a conversation (%#)', async (conversation, replies, answers, last) => {
  expect((await converse(conversation, replies, answers)).said.at(-1)).toBe(last)
})

test('a one-on-one saves only the rule that is confirmed, and sends its last eight turns', async () => {
  const refused = (next: string) => [0, 1, next]
  const replies = [0, ...['b', 'c', 'd', 'e', 'f'].flatMap(refused), 0, 0]
  const { said, sent } = await converse(oneOnOneConversation('ada'), replies, {
    talk: { reply: 'Sure.', rule: 'Be brief.' },
  })
  expect(said.slice(-2)).toEqual([
    'So from the next mission, the rule is: “Be brief.” Right?',
    'Saved. Anything else?',
  ])
  expect(sent.map(([op]) => op)).toEqual([...Array(6).fill('talk'), 'note'])
  const history = ['b', 'c', 'd', 'e'].flatMap(text => [
    { who: 'Person', text },
    { who: 'Ada', text: 'Sure.' },
  ])
  expect(sent[5]?.[1]).toMatchObject({ message: 'f', history })
})

test('a conversation that is cancelled while it waits sends nothing more', async () => {
  const request = vi.fn(async () => ({ ok: true }))
  const dialogue = createDialogue(request as CampaignRequest)
  const session = dialogue.session()
  const going = keepGoingConversation({ engine: 'auto', shifts: false })(
    session,
    campaignRecord({ state: 'paused' }),
  )
  dialogue.session().busy('Orb', 'Something else')
  await expect(going).rejects.toThrow(DialogueCancelled)
  expect([request.mock.calls.length, session.end(), dialogue.state.getState().line?.text]).toEqual([
    1,
    false,
    'Something else',
  ])
})

test('the shown campaign outlasts a record that can’t be read, and never shows another’s late answer', async () => {
  const reads: ((view: CampaignDetail) => void)[] = []
  const campaigns = createCampaigns({
    zeroDizevudi: async ({ op }) =>
      op === 'view' ? new Promise(resolve => reads.push(resolve)) : { ok: false },
  })
  const display = () => campaigns.state.getState().display
  const selections = [campaigns.select('cmp-slow'), campaigns.select('cmp-beans')]
  reads[1]?.(viewOf({}))
  await selections[1]
  reads[0]?.(viewOf({ id: 'cmp-slow' }))
  await selections[0]

  const failing = campaigns.readView()
  reads[2]?.(viewOf({ missions: [missionRecord({ reason: 7 })] }))
  await failing
  expect(display()).toMatchObject({
    view: { campaign: { id: 'cmp-beans' } },
    message: expect.stringContaining('view.missions.0.reason'),
  })
  const mending = campaigns.readView()
  reads[3]?.(viewOf({}))
  await mending
  expect(display()).toMatchObject({ kind: 'showing', pending: [] })
})
