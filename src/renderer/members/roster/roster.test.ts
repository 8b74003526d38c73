import { expect, test } from 'vitest'
import { aLoop, aMember } from '../../../../test/support/teamHub'
import type { ProjectTeamMember, ThreadSummary } from '../../../types'
import { emptyChatState } from '../../chat/model/chatState'
import { INTERRUPTED_TURN_MARKER } from '../../chat/model/drafts/interruptedText'
import { memberChatLists } from './memberChatLists'
import { teammatePresence } from './presence'
import { type RosterFacts, teamChatRosterRows } from './rosterRows'
import { weekLine } from './usefulRuns'
import { windowRosterSections } from './windowRosterSections'

const member = (slug: string, alwaysOn = {}, more: Partial<ProjectTeamMember> = {}) =>
  aMember(slug, { name: slug, alwaysOn: alwaysOn as never, ...more })

test.each([
  [{ on: true, pausedReason: 'No useful change after 3 runs' }, false, 'Resting'],
  [{ on: true, pausedReason: 'Waits for an answer' }, false, 'Needs you'],
  [{ on: true, lastError: 'No engine' }, false, 'Needs you'],
  [{ on: true }, false, 'Awake'],
  [{ pausedReason: 'An old reason' }, false, 'Sleeping'],
  [{}, true, 'Working'],
])('presence of %o, at work: %s', (alwaysOn, working, label) => {
  expect(teammatePresence(member('ada', alwaysOn), working).label).toBe(label)
})

test('the roster says who is at work, since when and on what, and leaves out who has gone', () => {
  const desk = 'desk_p_team_ada'
  const facts: RosterFacts = {
    ...emptyChatState,
    projectId: 'p',
    team: [
      member('cy', { on: true }),
      member(
        'bo',
        {},
        { loopStatus: aLoop({ state: 'working', now: 'Sowing', lastWakeAt: '2026-01-01T00:00Z' }) },
      ),
      ...['ada', 'gone', 'home-player'].map(slug => member(slug)),
    ],
    archivedSlugs: ['gone'],
    isHomeHidden: true,
    runningThreads: new Set([desk]),
    runStarts: { [desk]: 7 },
    messagesByThread: {
      [desk]: [
        { id: 'q', role: 'user', createdAt: 1, text: 'Why?' },
        {
          id: 'a',
          role: 'assistant',
          createdAt: 2,
          text: '## Reading\n[the **plan**](plan.md)',
          pending: true,
        },
      ],
      desk_p_team_bo: [{ id: 'c', role: 'assistant', createdAt: 2, text: INTERRUPTED_TURN_MARKER }],
      desk_p_team_cy: [
        {
          id: 'b',
          role: 'assistant',
          createdAt: 3,
          text: 'Checking app availability',
          meta: { nativeProblemRun: { runId: 'r', kind: 'app', stage: 'merged' } },
        },
      ],
    },
    runOf: slug => ({ isOperating: slug === 'cy', isAwake: false }),
  }
  expect(teamChatRosterRows(facts)).toMatchObject([
    { slug: 'nuvro', present: false },
    { slug: 'ada', present: true, workingSince: 7, currentRequest: 'Why?', preview: 'Reading the plan' },
    {
      slug: 'bo',
      present: true,
      workingSince: Date.UTC(2026, 0),
      activity: 'Sowing',
      preview: 'Stopped before it finished',
    },
    { slug: 'cy', present: false, preview: 'App ready' },
  ])
})

test('a teammate’s chats: drafts count, and an empty one only while it is open', () => {
  const saved = (name: string, more: Partial<ThreadSummary>) =>
    ({
      id: `t_member_${name}`,
      projectId: 'p',
      title: name,
      updatedAt: 5,
      messageCount: 0,
      nuvroContext: { teamMember: 'ada' },
      ...more,
    }) as ThreadSummary
  const lists = memberChatLists(
    'p',
    [
      saved('empty', {}),
      saved('drafted', {}),
      saved('talk', { messageCount: 2 }),
      saved('old', { messageCount: 2, archivedAt: 1 }),
      saved('desk', { id: 'desk_p_team_ada', messageCount: 2 }),
    ],
    [{ projectId: 'p', threadId: 't_member_new', memberSlug: 'ada' }],
    [{ threadId: 't_member_drafted', memberSlug: 'ada', updatedAt: 9 }],
    { 'chat:p:t_member_talk': 'Beans' },
    [{ slug: 'ada', name: 'Ada' }],
  )
  expect(lists.get('ada')?.map(({ title }) => title)).toEqual(['Draft', 'Beans', 'New chat with Ada'])
})

test.each([
  [{ usd: 14.3, isAllPriced: true }, '4 of 20 runs useful this week, for about $14.30.'],
  [{ usd: 2, isAllPriced: false }, '4 of 20 runs useful this week, for at least $2.'],
  [{ usd: 0, isAllPriced: false }, '4 of 20 runs useful this week.'],
])('a week of runs with %j', (cost, line) => {
  expect(weekLine({ total: 20, useful: 4, ...cost })).toBe(line)
})

test('from 80 members on only those near the viewport are drawn, and the list keeps its height', () => {
  const sectionsOf = (...counts: number[]) =>
    counts.map(length => ({ title: '', members: Array.from({ length }, (_, at) => at) }))
  const viewport = { scrollTop: 1500, height: 490 }
  expect(windowRosterSections(sectionsOf(79), viewport)[0]?.members).toHaveLength(79)
  const [above, shown, below] = windowRosterSections(sectionsOf(5, 70, 5), viewport)
  expect([above, below]).toMatchObject([
    { members: [], topPad: 245 },
    { members: [], bottomPad: 245 },
  ])
  expect([shown?.members[0], shown?.members.at(-1), shown?.topPad, shown?.bottomPad]).toEqual([
    16,
    42,
    16 * 49,
    27 * 49,
  ])
})
