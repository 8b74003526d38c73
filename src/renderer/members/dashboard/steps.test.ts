import { expect, test, vi } from 'vitest'
import { firstSetupStep, type MemberSetupAction, memberSetupReducer } from '../hiring/memberSetup'
import { type HomeSetupAction, homeSetupReducer } from '../homePlayer/homeSetup'
import { dreamReviewRuns, startDreamReview } from './dreamReviews'
import { archiveTeammate, closedPanel, type TeammatePanelAction, teammatePanelReducer } from './teammatePanel'

const entry = { archiveId: 'a', slug: 'ada', name: 'Ada', archivedAt: 1 }
const tasks = [{ id: '1', title: 'Water' }]
const failure = { type: 'checkFailed', message: 'No' } as const

test.each<[string, TeammatePanelAction[], object]>([
  [
    'a late failure keeps the tasks',
    [{ type: 'open' }, { type: 'checked', tasks }, failure],
    { kind: 'ready', tasks, error: 'No' },
  ],
  ['an answer after closing is dropped', [{ type: 'open' }, { type: 'close' }, failure], closedPanel],
  [
    'a retry checks again',
    [{ type: 'open' }, failure, { type: 'retry' }],
    { kind: 'checking', retryCount: 1 },
  ],
  ['nothing is archived unasked', [{ type: 'archived', entry }], closedPanel],
  [
    'a restore leaves a closed panel closed',
    [{ type: 'begin' }, { type: 'archived', entry }, { type: 'restored' }],
    { kind: 'closed' },
  ],
  [
    'no deletion begins during a request',
    [{ type: 'begin' }, { type: 'delete', entry }, { type: 'confirm', text: 'Ada' }],
    { confirmation: { kind: 'none' } },
  ],
])('the teammate panel: %s', (_, actions, expected) => {
  expect(actions.reduce(teammatePanelReducer, closedPanel)).toMatchObject(expected)
})

test.each([
  [async () => ({ ok: true }), { kind: 'archived' }],
  [async () => ({ ok: false, tasks }), { kind: 'needsChoice' }],
  [() => Promise.reject(new Error('Choose what happens to their active work')), { kind: 'needsChoice' }],
  [
    () => Promise.reject(new Error('EACCES: /team')),
    { kind: 'failed', error: 'Could not archive the teammate.' },
  ],
])('archiving, case %#', async (archive, outcome) => {
  const openChoice = vi.fn()
  expect(await archiveTeammate(entry, archive, openChoice)).toEqual(outcome)
  expect(openChoice.mock.calls).toEqual(outcome.kind === 'needsChoice' ? [['ada']] : [])
})

test('a review that runs is not started again, and one without a result has failed', async () => {
  const review = vi.fn(async () => ({ ok: true }))
  await Promise.all([startDreamReview('ada', review), startDreamReview('ada', review)])
  expect(review).toHaveBeenCalledOnce()
  expect(dreamReviewRuns.getState().ada).toMatchObject({
    status: 'failed',
    error: 'No complete review returned',
  })
})

test('the setup of a teammate ignores an attempt that is over, and forgets the engine of another place', () => {
  const actions: MemberSetupAction[] = [
    { type: 'continue' },
    { type: 'engine', value: 'codex' },
    { type: 'begin', attempt: 'a' },
    { type: 'finished', attempt: 'a' },
    { type: 'back' },
    { type: 'choose', place: 'cloud' },
    { type: 'failed', attempt: 'a', message: 'Late' },
  ]
  expect(actions.reduce(memberSetupReducer, firstSetupStep)).toEqual({ ...firstSetupStep, place: 'cloud' })
})

test('a failed setup of the home player stays failed when a later request ends well', () => {
  const actions: HomeSetupAction[] = [
    { type: 'start', id: 'a' },
    { type: 'start', id: 'b' },
    { type: 'failed', id: 'a', message: 'No room' },
    { type: 'failed', id: 'unknown', message: 'Other' },
    { type: 'end', id: 'b' },
  ]
  expect(actions.reduce(homeSetupReducer, { kind: 'idle', pending: [] })).toEqual({
    kind: 'failed',
    message: 'No room',
    pending: [],
  })
})
