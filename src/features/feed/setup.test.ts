import { expect, test } from 'vitest'
import { feedAtWork } from '../../../test/support/feedAtWork'
import { isPidAlive } from '../../lib/base/process/processIdentity'

test('a new project is set up once, while its window waits for the folder and follows the cards', async () => {
  const { tarquen, source, feed, projectPath, commands, telemetry } = await feedAtWork({ cards: null })
  expect((await tarquen.feedWatch({ source })).data).toEqual({ watching: false })
  const [added, started, olderWatch, newerWatch] = await Promise.all([
    feed.setupNew(projectPath),
    tarquen.feedStart({ source, auto: true }),
    tarquen.feedWatch({ source }),
    tarquen.feedWatch({ source }),
  ])
  expect([added.ok, olderWatch.data?.watching, newerWatch.data?.watching]).toEqual([true, false, true])
  expect(started.data).toMatchObject({ setup: true, created: ['navigator', 'builder'] })
  expect(commands()).toEqual(['setup --stream --json'])
  expect(telemetry('feed_setup')).toMatchObject([{ why: 'added', ok: true, steps: 4, joined: 2, cards: 4 }])

  const cards = (await tarquen.feedCards({ source })).data!.cards.map(({ id }) => id)
  const status = async () => (await tarquen.feedSetup({ source, status: true })).data
  expect(await status()).toMatchObject({
    running: false,
    waiting: cards[0],
    run: { cards: [...cards].reverse() },
  })
  await tarquen.feedSetup({ source, skip: cards[0] })
  expect(await status()).toMatchObject({ waiting: expect.not.stringMatching(cards[0]!) })
})

test('a copy that an agent or a self-test runs starts no team by itself', async () => {
  const { tarquen, source, feed, projectPath, commands } = await feedAtWork({ autoStartAllowed: false })
  for (const answer of [feed.setupNew(projectPath), tarquen.feedStart({ source, auto: true })])
    expect(await answer).toMatchObject({ status: 403, autoOff: true })
  await tarquen.feedStart({ source, goal: '--all\nbeds' })
  expect(commands()).toEqual([`start --goal=--all beds --json -- ${projectPath}`])
})

test('no engine is put to work in a folder that isn’t trusted, whoever asks for it', async () => {
  const { tarquen, source, feed, projectPath, commands } = await feedAtWork({
    folderTrust: {
      mayTeamWork: async () => false,
      noteHired: async () => {},
      trustForTeam: async () => false,
    },
  })
  await feed.setupNew(projectPath)
  for (const answer of [
    tarquen.feedStart({ source, auto: true }),
    tarquen.feedPing({ source, reason: 'event' }),
    tarquen.feedDiscuss({ source, cardId: 'c1' }),
    tarquen.feedAskStream({ source, cardId: 'c1', member: 'ava', streamId: 's1' }),
    tarquen.feedSetMember({ source, name: 'ava', on: true }),
  ])
    expect(await answer).toMatchObject({ status: 403, message: expect.stringContaining('trust') })
  expect(commands()).toEqual([])
  // Reading on and dismissing put nobody to work.
  await tarquen.feedPass({ source, cardIds: ['c1'] })
  await tarquen.feedDecide({ source, cardId: 'c1', choice: 'dismiss' })
  expect(commands()).toEqual(['pass --json -- c1', 'decide --json -- c1 dismiss'])
})

test('a setup that hangs is given up only when it has gone, and one that fails leaves the plain start', async () => {
  const { tarquen, source, tool, telemetry, commands, projectPath } = await feedAtWork({
    setupTimeoutMs: 1500,
  })
  tool.fail({ 'feed setup': 'hangs' })
  expect(await tarquen.feedSetup({ source })).toEqual({ ok: false, status: 0, message: '' })
  expect(tool.calls().filter(({ pid }) => isPidAlive(pid))).toEqual([])

  tool.fail({})
  tool.answer({ 'feed setup': { prints: { type: 'error', error: { status: 409 } } } })
  expect((await tarquen.feedStart({ source, auto: true })).data).toMatchObject({ started: true })
  expect(commands().at(-1)).toBe(`start --json -- ${projectPath}`)
  expect(telemetry('feed_setup')).toMatchObject([{ failure: 'timeout' }, { ok: false }])
})
