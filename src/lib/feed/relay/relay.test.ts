import { expect, test, vi } from 'vitest'
import { createFeedGlances } from './feedGlance'
import { createFeedSnapshotRelay } from './feedSnapshotRelay'
import { describeFeedForOrb, parseFeedIntent } from './orbFeed'

test('the last four commands wait ten seconds for the one view that listens', () => {
  let now = 0
  const relay = createFeedSnapshotRelay(() => now)
  const heard: string[] = []
  const listen = () =>
    relay.listenFeedCommands(command => heard.push('text' in command ? command.text : 'refresh'))
  for (const text of 'abcde') relay.sendFeedCommand({ type: 'set-goal', text })
  listen()()
  relay.sendFeedCommand({ type: 'set-goal', text: 'too early' })
  now = 11_000
  const stopFirst = listen()
  listen()
  stopFirst()
  relay.sendFeedCommand({ type: 'refresh' })
  expect(heard).toEqual([...'bcde', 'refresh'])
})

test.each([
  ['Open Element, please.', { type: 'open' }],
  ['show me the feed and tell me what needs me', { type: 'open-ask' }],
  ['Ask the team for fresh ideas now!', { type: 'refresh' }],
  ['Set the team’s goal to "Ship by May".', { type: 'set-goal', text: 'Ship by May' }],
  ['set the goal to what?', null],
  ['open feed.ts and fix it', null],
])('"%s"', (sentence, intent) => expect(parseFeedIntent(sentence)).toEqual(intent))

test('the account for the Orb drops cards from its end until it fits', () => {
  const cards = [...'ABCDE'].map(letter => ({
    title: letter.repeat(200),
    author: 'Ada',
    needsDecision: true,
    state: 'pending',
  }))
  const snapshot = {
    projectId: 'p',
    goal: 'g'.repeat(300),
    awake: ['Ada'],
    thinking: false,
    waitingOnYou: 5,
    cards,
  }
  const account = describeFeedForOrb({ snapshot, looking: true })
  expect(account.length).toBeLessThanOrEqual(700)
  expect(account).toMatch(/^The person is looking.*Awake: Ada, not thinking\..*Top cards: "A.*\)\.$/)
  expect(account).not.toContain('EEE')
})

test('a glance that takes too long answers the one from before', async () => {
  const read = vi
    .fn()
    .mockResolvedValueOnce({ ok: true, goal: 'Ship' })
    .mockReturnValue(new Promise(() => {}))
  const { readFeedGlance } = createFeedGlances(read)
  await readFeedGlance({ path: '/p' })
  expect(await readFeedGlance({ path: '/p' }, 1)).toMatchObject({ goal: 'Ship' })
})
