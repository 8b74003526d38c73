import { expect, test } from 'vitest'
import { feedAtWork } from '../../../test/support/feedAtWork'
import { isPidAlive } from '../../lib/base/process/processIdentity'

const lines = (...printed: object[]) => printed.map(line => JSON.stringify(line)).join('\n')

test('a talk and an ask arrive in pieces', async () => {
  const { tarquen, source, streamed, commands } = await feedAtWork()
  const card = { source, cardId: 'c1' }
  expect((await tarquen.feedTalkStream({ ...card, streamId: 't', text: '-v?' })).data).toEqual({
    streaming: true,
  })
  const talk = await streamed('t')
  expect([...new Set(talk.map(({ kind }) => kind))]).toEqual(['saved', 'chunk', 'reply', 'choices', 'done'])
  expect(talk.at(-1)?.message).toMatchObject({ text: talk.map(({ text = '' }) => text).join('') })

  await tarquen.feedAskStream({ ...card, streamId: 'a', member: 'ava', independent: true })
  expect((await streamed('a')).at(-1)).toMatchObject({ kind: 'done', member: 'ava', said: null })
  await tarquen.feedAskStream({ ...card, streamId: 'b', member: 'bo' })
  expect(await streamed('b')).toMatchObject([{ kind: 'error', code: 'member_off' }])
  const long = await tarquen.feedAskStream({ ...card, streamId: 'c', member: 'ava', text: 'x'.repeat(1001) })
  expect(long.message).toBe('Keep a comment under 1000 characters.')
  expect(commands().slice(0, 2)).toEqual([
    'talk --stream --json -- c1 -v?',
    'talk --member ava --independent --stream --json -- c1',
  ])
})

test('a talk ends exactly once, and as a failure when the tool dies', async () => {
  const { tarquen, source, tool, streamed, feed, page, heard } = await feedAtWork()
  await tarquen.feedAbilities({ source })
  const start = (streamId: string) => tarquen.feedTalkStream({ source, cardId: 'c1', text: 'Hi', streamId })
  const error = { type: 'error', error: { message: 'No engine', code: 'no_engine' } }
  const stopped = { kind: 'error', message: 'The answer stopped.' }
  const cases = [
    ['hello', 0, [{ kind: 'chunk', text: 'hello\n' }, { kind: 'done' }]],
    [lines(error, { type: 'done' }, { type: 'chunk', text: 'late' }), 1, [{ kind: 'done' }]],
    [lines(error), 0, [{ kind: 'error', message: 'No engine', code: 'no_engine' }]],
    [lines({ message: { text: 'Half' } }), 1, [{ kind: 'reply' }, stopped]],
  ] as const
  for (const [at, [prints, status, events]] of cases.entries()) {
    tool.answer({ 'feed talk': { prints, status } })
    await start(`s${at}`)
    expect(await streamed(`s${at}`)).toMatchObject(events)
  }

  tool.fail({ 'feed talk': 'crashes' })
  await start('killed')
  expect(await streamed('killed')).toMatchObject([stopped])

  tool.fail({ 'feed talk': 'hangs' })
  await start('closed')
  await expect.poll(() => heard.at(-1)?.text, { timeout: 10_000 }).toBe('working\n')
  feed.windowClosed(page.id)
  expect((await streamed('closed')).at(-1)?.kind).toBe('done')
})

test('a member who may spend nothing is left out of a round, which begins only if anybody remains', async () => {
  const { tarquen, source, write, commands } = await feedAtWork()
  write({ '.nuvro/state/member-loops.json': JSON.stringify({ members: { ava: { dailyCapUsd: 0 } } }) })
  const ask = () => tarquen.feedPingStream({ source, reason: 'refresh', streamId: 's' })
  const pings = () => commands().filter(line => line.startsWith('ping'))
  const refusal = { pinged: 0, reason: 'Ava may spend no more for now' }
  expect((await ask()).data).toEqual({ streaming: false, ...refusal })
  expect((await tarquen.feedPing({ source, reason: 'heartbeat' })).data).toEqual(refusal)
  expect(pings()).toEqual([])

  write({ 'nuvro/team/bo/MEMBER.md': 'role: Cook', 'nuvro/team/cleo/MEMBER.md': 'role: Baker' })
  expect((await ask()).data).toMatchObject({ streaming: false, pinged: 2 })
  expect(pings()).toEqual(
    ['bo', 'cleo'].map(name => expect.stringMatching(`^ping --reason refresh .*-- ${name}$`)),
  )
  await tarquen.feedSetMember({ source, name: 'ava', on: false })
  expect((await ask()).data?.streaming).toBe(true)
})

test('a tool that can’t stream is spoken to the plain way, but nobody can be called on', async () => {
  const { tarquen, source, tool } = await feedAtWork()
  tool.answer({ 'feed talk --help': { prints: 'nuvro feed talk <card>\nnuvro feed setup --stream' } })
  const asked = { source, cardId: 'c1', text: 'Hi', streamId: 's' }
  expect((await tarquen.feedTalkStream(asked)).data).toMatchObject({
    streaming: false,
    sent: { message: { text: 'Hi' } },
  })
  expect((await tarquen.feedPingStream(asked)).data).toEqual({
    streaming: false,
    pinged: 1,
    reason: 'scroll',
  })
  expect(await tarquen.feedAskStream({ ...asked, member: 'ava' })).toMatchObject({ unavailable: true })
})

test('a project has one round at a time, which only a stop frees early', async () => {
  const { tarquen, source, tool, streamed, telemetry, commands, heard } = await feedAtWork()
  await tarquen.feedAbilities({ source })
  const isInFlight = async (streamId: string) =>
    (await tarquen.feedPingStream({ source, reason: 'more', streamId })).data?.inFlight

  tool.fail({ 'feed ping': 'hangs' })
  expect(await Promise.all([isInFlight('first'), isInFlight('second')])).toEqual([false, true])
  await expect.poll(commands, { timeout: 10_000 }).toHaveLength(1)
  expect((await tarquen.feedPingCancel({ streamId: 'first', stop: true })).data).toEqual({ cancelled: true })

  tool.fail({})
  expect(await isInFlight('third')).toBe(false)
  const kinds = new Set((await streamed('third')).map(({ kind }) => kind))
  expect([...kinds]).toEqual(['member_started', 'card_started', 'chunk', 'card_done', 'member_done', 'done'])

  tool.fail({ 'feed ping': 'hangs' })
  await isInFlight('cleared')
  await tarquen.feedPingCancel({ streamId: 'cleared' })
  const areAlive = () =>
    tool.calls().flatMap(({ args, pid }) => (args[1] === 'ping' ? [isPidAlive(pid)] : []))
  await expect.poll(areAlive, { timeout: 10_000 }).toEqual([false, false, true])
  tool.fail({})
  await tarquen.feedClear({ source, confirmed: true })
  expect(areAlive()).toEqual([false, false, false])

  // A round that a clear catches while it starts never begins, and its request still ends.
  const caught = tarquen.feedPingStream({ source, reason: 'more', streamId: 'caught' })
  expect(await isInFlight('beside')).toBe(true)
  await tarquen.feedClear({ source, confirmed: true })
  expect((await caught).data).toEqual({ streaming: false, pinged: 0, reason: null })
  expect(await streamed('beside')).toMatchObject([{ kind: 'done' }])

  await isInFlight('unheard')
  await tarquen.feedPingCancel({ streamId: 'unheard' })
  expect(await isInFlight('fifth')).toBe(true)
  // A later request hears the round's end.
  await streamed('fifth')
  await expect
    .poll(() => telemetry('feed_round_ended'), { timeout: 10_000 })
    .toMatchObject([
      { cancelled: true, members: 0 },
      { cards: 1, members: 1, automatic: false },
      { cancelled: true },
      { cards: 1, cancelled: false },
    ])
  expect(heard.filter(({ streamId }) => streamId !== 'third')).toMatchObject([
    { streamId: 'second', kind: 'done' },
    { streamId: 'beside', kind: 'done' },
    { streamId: 'fifth', kind: 'done' },
  ])
})
