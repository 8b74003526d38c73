import { expect, test, vi } from 'vitest'
import type { GmSnapshot } from '../../../../types'
import { answersBackLine, orchestratorLabel, relativeAgo, waitingLabel } from './labels'
import { offersToAct, parseOptionsLine, splitDialogueLines } from './reply'
import { teamStatusDigest } from './statusLines'
import { toggleTeamLoop } from './toggleTeamLoop'

test.each([
  [
    {
      roster: [
        { name: 'Ava', status: 'working', workingOn: 'beans' },
        { name: 'Ben', status: 'needs_you' },
        { name: 'Cy', status: 'needs_you' },
      ],
      feed: [{ member: 'ava', kind: 'result', ok: false, content: 'the pump' }],
    },
    [
      'Ava is working right now: beans.',
      'Heads up: ava just failed the pump.',
      'Ben is waiting on you (+1 more waiting).',
    ],
  ],
  [
    { roster: [], feed: [], scoreboard: { ticks: 5, completed: 3, failed: 1 } },
    [
      'Nobody is running right now, but the team already worked today.',
      'Today so far: 5 ticks, 3 done, 1 failed.',
    ],
  ],
])('the status of team %#', (snapshot, lines) => {
  expect(teamStatusDigest(snapshot as unknown as GmSnapshot)).toEqual(lines)
})

const claude = { id: 'claude', label: 'Claude' }
test.each([
  [answersBackLine(3), 'Three answers came back while you were away.'],
  [waitingLabel(0, 90 * 60_000), 'waiting 1h'],
  [relativeAgo('1970-01-01T00:00:00Z', 59_000), 'just now'],
  [
    orchestratorLabel(claude, 'claude-sonnet-4-5', [{ id: 'claude-sonnet-4-5', label: 'Sonnet' }]),
    'claude · sonnet 4.5',
  ],
  [orchestratorLabel(claude, 'claude-opus-5', [{ id: 'claude-opus-5', label: 'Opus 5' }]), 'claude · opus 5'],
  [
    orchestratorLabel(claude, 'claude-fable-6-20270101', [{ id: 'claude-fable-6-20270101', label: 'Fable' }]),
    'claude · fable 6',
  ],
  [orchestratorLabel({ id: 'codex', label: 'Codex' }, 'claude-opus-5', []), 'codex'],
])('%s', (made, meant) => expect(made).toBe(meant))

test.each([
  [
    'Read `a. B` in now.md. Shall I go on?\nOPTIONS: ["a, b"]',
    ['Read `a. B` in now.md.', 'Shall I go on?'],
    ['a, b'],
    true,
  ],
  [
    'Two:\n- One. Yes\n- Two\n\nWhich?\nOPTIONS: [one, two]',
    ['Two:\n- One. Yes\n- Two', 'Which?'],
    ['one', 'two'],
    false,
  ],
  ['Run:\n```\na. B\n\nc\n```', ['Run:', '```\na. B\n\nc\n```'], [], false],
])('the reply %j is taken apart', (reply, ...meant) => {
  const { prose, labels } = parseOptionsLine(reply)
  expect([splitDialogueLines(prose), labels, offersToAct(prose)]).toEqual(meant)
})

test.each([
  [false, true, false, [0, 1], undefined],
  [false, false, false, [1, 0], undefined],
  [true, true, false, [0, 0], undefined],
  [true, false, false, [1, 0], undefined],
  [true, false, true, [0, 0], 'resume failed; the loop is still paused'],
])(
  'the switch of a loop: paused %s, running %s, staying paused %s',
  async (paused, running, stays, calls, error) => {
    const [start, stop] = [vi.fn(), vi.fn()]
    const answer = await toggleTeamLoop({
      paused,
      running,
      start,
      stop,
      resume: async () => ({ ok: true, paused: stays }),
    })
    expect([[start.mock.calls.length, stop.mock.calls.length], answer.error]).toEqual([calls, error])
  },
)
