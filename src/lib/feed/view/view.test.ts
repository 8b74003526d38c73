import { afterEach, expect, test, vi } from 'vitest'
import type { FeedReadingEvent } from '../../../types'
import { askableMembers, conversationRows, memberRoleLine, PERSON } from './conversation'
import { normalizeFeedEngines } from './read/answers'
import { normalizeFeedCard } from './read/card'
import { normalizeFeedVisual } from './read/visual'
import { createFeedReadingTelemetry } from './readingTelemetry'
import { checksSummary, savedTaskCheck, testSuiteName } from './words/checks'
import { plainProofLine, plainTeamWords } from './words/plainWords'
import { relativeAge, restLine, workingLine } from './words/statusLines'

const ada = { id: 'agent:ada', name: 'Ada', type: 'agent' } as const
const card = (fields: object) => normalizeFeedCard({ id: 'c1', title: 'Sow', author: ada, ...fields })
const NOON = Date.parse('2030-05-05T12:00:00Z')
const ago = (seconds: number) => new Date(NOON - seconds * 1000).toISOString()

afterEach(() => vi.useRealTimers())

test.each([
  [
    { kind: 'result', needs_decision: true },
    { needsDecision: false, state: 'done', social: false },
  ],
  [
    { kind: 'proposal', needs_decision: true, state: 'odd', attempt: 0 },
    { state: 'pending', attempt: 1 },
  ],
  [
    { run: { status: 'queued', position: 2.7, limit_minutes: 0 } },
    { waiting: true, run: { position: 2, limitMinutes: null } },
  ],
  [{ run: { status: 'done', progress: 'Half' } }, { run: null, progress: 'Half' }],
  [
    {
      reactions: [
        { emoji: '🔥', by: [ada, ada] },
        { emoji: '🎉', count: 1 },
        { emoji: '👍', count: 1 },
      ],
    },
    { social: true, reactions: [{ emoji: '👍' }, { emoji: '🔥', count: 2 }] },
  ],
  [
    { replies: [{ text: 'Yes' }, { id: 'r2' }, 7], reply_count: 5, outcome: { answer: 'No next' } },
    { replies: [{ id: 'reply-0' }], replyCount: 3, outcome: null },
  ],
])('a card with %j is read', (wire, read) => expect(card(wire)).toMatchObject(read))

test('a card without words, and a picture that does not fit, are dropped', () => {
  expect([card({ title: ' ' }), normalizeFeedCard([])]).toEqual([null, null])
  const unfit = [
    { kind: 'steps', steps: ['One', ' '] },
    { kind: 'chart', chart: 'bar', data: [{ label: 'a', value: 1 }, { label: 'b' }] },
    { kind: 'code', code: 'é'.repeat(2049) },
    { kind: 'image', path: 'a\n.png' },
    { kind: 'drawing', svg: '<svg onload="x()"></svg>' },
  ]
  expect(unfit.map(normalizeFeedVisual).filter(Boolean)).toEqual([])
})

test('a cloud engine that cannot run is listed only when there is no other way to the cloud', () => {
  const broken = { id: 'a', where: 'nuvro', usable: false, reason: 'No plan' }
  const listed = (...engines: object[]) => normalizeFeedEngines({ engines })?.engines
  expect(listed(broken, { id: 'l', usable: false })).toMatchObject([
    { id: 'a', ready: false, reason: 'No plan' },
  ])
  expect(listed(broken, { id: 'b', needs_sign_in: true })).toMatchObject([{ id: 'b', ready: false }])
})

test('messages and comments are one conversation, and unsaved words go once they are saved', () => {
  const { replies } = card({
    replies: [
      { id: '1', text: 'Early', at: ago(9) },
      { id: '2', text: 'Same time', at: ago(5) },
    ],
  })!
  const typed = { who: PERSON, text: 'Hi ', at: '' }
  const rows = conversationRows([{ id: '1', from: PERSON, text: 'Hi', at: ago(5), choices: [] }], replies, [
    { ...typed, key: 'u:1' },
    { ...typed, key: 'u:2', state: 'failed' },
  ])
  expect(rows.map(({ key }) => key)).toEqual(['r:1', 'm:1', 'r:2', 'u:2'])
})

test('whoever is awake can be asked, the author first', () => {
  const member = (name: string, on: boolean) => ({ name, on, role: null, engine: null, engineName: null })
  const proposal = card({ kind: 'proposal', reactions: [] })!
  const team = [member('basil', true), member('scout', false), member('ada', true)]
  expect(askableMembers(proposal, team, true, true).map(({ name }) => name)).toEqual(['Ada', 'basil'])
  expect(askableMembers(proposal, [member('ada', false)], true)).toEqual([])
  const role = 'Keeps the garden watered through every season of the year'
  expect(memberRoleLine(ada, [{ ...team[2]!, role }])).toBe('Keeps the garden watered through every…')
})

test('things are told in plain words', () => {
  expect([44, 45, 5400].map(seconds => relativeAge(ago(seconds), NOON))).toEqual(['now', '1m', '2h'])
  const running = card({ run: { status: 'running', started_at: ago(774), limit_minutes: 30 } })!
  expect(workingLine(running, 'Ada', NOON)).toBe('Ada is working on this. 12 of 30 minutes.')
  expect(plainTeamWords("The member's notes (exit 1) are saved. Run: nuvro task list.")).toBe(
    "The member's notes are saved.",
  )
  expect(plainTeamWords('Try: nuvro login')).toBe('Try: nuvro login')
  expect(plainProofLine('[verified] Tests pass in src/a.ts (exit 0).')).toBe('Tests pass in')
  expect(plainProofLine('Receipt: abc123')).toBeNull()
  expect(['Already thinking, the most allowed; resets at 9am. Sorry', 'x'.repeat(61)].map(restLine)).toEqual([
    'Done for today. Back at 9am',
    'Nothing more right now',
  ])
})

test('checks are summed up, and failed ones never read as checked', () => {
  const failed = { name: 'npm test', passed: false }
  expect(testSuiteName('CI=1 node --test "tests/feed_view-model.spec.mjs"')).toBe('Feed view model')
  expect(
    checksSummary([
      { name: 'node --test feed.test.js', passed: true, passedTests: 12 },
      failed,
      { name: 'Saved check', passed: false },
    ]),
  ).toBe('12 Feed tests passed, 1 check failed, and 1 check is still unconfirmed.')
  expect(checksSummary([failed])).toBe('1 check failed.')
})

test.each([
  [true, {}, {}],
  [false, { exit: 1 }, {}],
  [false, { at: ago(1) }, {}],
  [false, {}, { human_revision_at: ago(9) }],
  [false, {}, { agent_reviewed_at: 'once' }],
])('a saved check holds: %s, with %j and %j', (holds, check, metadata) => {
  const result = { at: ago(5), check: { command: 'npm test', exit: 0, passed: true, at: ago(9), ...check } }
  const task = {
    id: 't',
    workspace_root: '/p',
    status: 'review',
    metadata: { feed: { result }, ...metadata },
  }
  expect(savedTaskCheck(task, '/p', 't') !== null).toBe(holds)
})

test('reading is told as sights, dwells and visible time, and a batch that fails comes again', async () => {
  vi.useFakeTimers()
  const taken: FeedReadingEvent[] = []
  const send = vi
    .fn(async (batch: FeedReadingEvent[]) => taken.push(...batch) > 0)
    .mockRejectedValueOnce(new Error())
  const telemetry = createFeedReadingTelemetry({
    sessionId: 's',
    now: Date.now,
    clock: () => '',
    send,
    visible: true,
  })
  telemetry.start()
  for (const ms of [249, 250]) {
    telemetry.cardInView('a', true)
    vi.advanceTimersByTime(ms)
    telemetry.cardInView('a', false)
  }
  telemetry.decided('unseen', 'approve')
  telemetry.setVisible(false)
  telemetry.cardInView('b', true)
  await vi.advanceTimersByTimeAsync(9999)
  expect(taken).toEqual([])
  telemetry.setVisible(true)
  await vi.advanceTimersByTimeAsync(300)
  telemetry.stop()
  telemetry.decided('b', 'dismiss')
  telemetry.flush()
  expect(taken.map(({ event, card_id, ms }) => [event, card_id, ms].filter(Boolean).join(' '))).toEqual([
    'session_start',
    'card_seen a',
    'card_dwell a 250',
    'card_decide unseen',
    'session_end 499',
    'card_seen b',
    'card_dwell b 300',
    'session_end 799',
  ])
})
