import { readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { feedCard, teammate } from '../../../test/fakes/nuvro/feedFile'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { feedAtWork } from '../../../test/support/feedAtWork'

test('a decision reaches the tool as the person’s, and the next page shows it', async () => {
  const { tarquen, source, commands } = await feedAtWork()
  expect(await tarquen.feedDecide({ source, cardId: 'c1', choice: 'approve' })).toMatchObject({ ok: true })
  const page = await tarquen.feedCards({ source, filter: 'working', cursor: '--all' })
  expect(page.data?.cards).toMatchObject([{ id: 'c1', state: 'working' }])
  expect(await tarquen.feedDecide({ source, cardId: 'c1', choice: 'dismiss' })).toMatchObject({
    status: 409,
    code: 'state_changed',
  })
  expect(commands().slice(0, 2)).toEqual(['decide --json -- c1 approve', 'cards --filter working --json'])
})

test('a busy tool is asked again for a read, and never for a change', async () => {
  const { tarquen, source, tool, sleep, commands } = await feedAtWork()
  tool.fail({ 'feed cards': 'is busy', 'feed decide': 'is busy', 'feed talk': 'is busy' })
  const busy = { ok: false, status: 503, message: 'Element is busy. Try again.', busy: true }
  expect(await tarquen.feedCards({ source })).toEqual(busy)
  expect(await tarquen.feedDecide({ source, cardId: 'c1', choice: 'approve' })).toEqual(busy)
  expect([commands().length, sleep.mock.calls.flat()]).toEqual([5, [150, 400, 900]])

  expect((await tarquen.feedAbilities({ source })).data?.work).toBe(false)
  tool.fail({})
  expect((await tarquen.feedAbilities({ source })).data?.work).toBe(true)
})

test('what is refused runs nothing', async () => {
  const { tarquen, source, tool, backend, write, isTrustedSender, projectPath } = await feedAtWork()
  rmSync(join(projectPath, 'nuvro/team/ava'), { recursive: true })
  write({ 'nuvro/team/_template/MEMBER.md': '' })
  const refusals = [
    [tarquen.feedCards({ source }), { status: 404, noTeam: true }],
    [tarquen.feedCards({ source: { ...source, projectPath: '/' } }), { message: 'Open a project first.' }],
    [
      tarquen.feedCards({ source: { kind: 'cloud', businessId: '../x' } }),
      { message: 'Open a project first.' },
    ],
    [
      tarquen.feedDecide({ source, cardId: '--all', choice: 'approve' }),
      { message: 'That card cannot be decided.' },
    ],
    [tarquen.feedPass({ source, cardIds: ['a\nb', 'x'.repeat(301)] }), { status: 400 }],
    [tarquen.feedReact({ source, cardId: 'c1', emoji: '\u2764' }), { status: 400 }],
    [tarquen.feedClear({ source }), { message: 'Confirm before clearing.' }],
    [tarquen.feedSetDefaultEngine({ source, engine: 'codex', model: '' }), { message: 'Pick a model.' }],
    [tarquen.feedSetMember({ source, name: '-ava', on: true }), { message: 'Pick a team member.' }],
  ] as const
  for (const [answer, expected] of refusals) expect(await answer).toMatchObject({ ok: false, ...expected })
  isTrustedSender.mockReturnValue(false)
  for (const answer of [tarquen.feedTheme({ source }), tarquen.feedUnwatch()])
    expect(await answer).toEqual({ ok: false, status: 403, message: 'untrusted sender' })
  expect([tool.calls(), backend.requests]).toEqual([[], []])
})

test('each action is one command, and the person’s words are never flags', async () => {
  const replies = [{ id: 'r1', author: teammate('Ava'), text: 'I can do that.', at: '' }]
  const { tarquen, source, commands } = await feedAtWork({ cards: [feedCard('c1', { replies })] })
  const card = { source, cardId: 'c1' }
  const actions = {
    'pass --json -- c1 c2': tarquen.feedPass({ source, cardIds: ['c1', '-x', 'c2', 'c1'] }),
    'dismiss --undo --json -- c1': tarquen.feedDismiss({ source, cardIds: ['c1'], undo: true }),
    'react --json -- c1 ❤️': tarquen.feedReact({ ...card, emoji: '❤️' }),
    'say --ask --json -- --why not?': tarquen.feedSay({ source, text: '--why\n not? ' }),
    'work --reply r1 --json -- c1': tarquen.feedWork({ ...card, replyId: 'r1' }),
    'discuss --retry --json -- c1': tarquen.feedDiscuss({ ...card, retry: true }),
    'talk --choose keep --json -- c1': tarquen.feedSend({ ...card, text: 'unsent', choose: 'keep' }),
    'notes --json -- forget 7': tarquen.feedForgetNote({ source, id: 7 }),
    'theme --json -- set Less water': tarquen.feedSetTheme({ source, text: 'Less\r\nwater' }),
    'settings --json -- set default-model codex m1': tarquen.feedSetDefaultEngine({
      source,
      engine: 'codex',
      model: 'm1',
    }),
    'ping --reason refresh --json -- ava': tarquen.feedPing({ source, reason: 'refresh', member: 'ava' }),
  }
  for (const answer of Object.values(actions)) expect(await answer).toMatchObject({ ok: true })
  expect(commands().sort()).toEqual(Object.keys(actions).sort())
})

test('an older tool gets only what it knows, until it is asked again ten minutes later', async () => {
  const { tarquen, source, tool, commands, clock, projectPath } = await feedAtWork()
  const unproven = { ok: false, error: 'The task was not accepted: nuvro task accept: proof required' }
  tool.answer({
    'feed talk --help': { prints: 'nuvro feed talk <card> <message>' },
    'feed settings': { prints: { everyone: false } },
    'feed cards': { prints: { version: 'nuvro.feed.v0', cards: [] } },
    'feed decide': { prints: unproven, status: 1 },
  })
  const long = { source, cardId: 'c1', text: 'x'.repeat(500) }
  expect(await tarquen.feedSay(long)).toMatchObject({ message: 'Keep a post under 280 characters.' })
  expect(await tarquen.feedDiscuss(long)).toMatchObject({ unavailable: true })
  await tarquen.feedReply(long)
  await tarquen.feedPing({ source, reason: 'more' })
  await tarquen.feedStart({ source, auto: true })
  expect(commands()).toEqual([
    `reply --json -- c1 ${'x'.repeat(280)}`,
    'ping --reason scroll --json',
    `start --json -- ${projectPath}`,
  ])
  expect(await tarquen.feedSetEveryone({ source, on: true })).toMatchObject({ status: 409 })
  expect(await tarquen.feedCards({ source })).toMatchObject({ unavailable: true })
  const accept = await tarquen.feedDecide({ source, cardId: 't1:accept', choice: 'approve' })
  expect(accept.message).toContain('needs a passing check')

  tool.answer({})
  expect((await tarquen.feedSay(long)).ok).toBe(false)
  clock.now += 10 * 60_000
  expect((await tarquen.feedSay(long)).ok).toBe(true)
})

test('reading events are cleaned and appended, and a full file moves aside', async () => {
  const { tarquen, source, home, projectPath, clock } = await feedAtWork()
  writeTree(home, { '.nuvro/feed/events.jsonl': '\n'.repeat(5 * 1024 * 1024 + 1) })
  const stamp = { session_id: 's1', at: 'noon' }
  const events = [
    { ...stamp, event: 'card_dwell', card_id: 'c1', ms: 90_000_000, title: 'private' },
    { ...stamp, event: 'card_decide', ms: -1, choice: 'hold' },
    { ...stamp, event: 'typed' },
  ] as never[]
  expect(await tarquen.feedEvents({ source, events })).toEqual({ ok: true, data: { accepted: 2 } })
  const lines = readFileSync(join(home, '.nuvro/feed/events.jsonl'), 'utf8').trim().split('\n')
  const logged = { ...stamp, project: projectPath, logged_at: new Date(clock.now).toISOString() }
  expect(lines.map(line => JSON.parse(line))).toEqual([
    { ...logged, event: 'card_dwell', card_id: 'c1', ms: 86_400_000 },
    { ...logged, event: 'card_decide' },
  ])
  expect(statSync(join(home, '.nuvro/feed/events.1.jsonl')).size).toBeGreaterThan(5_000_000)
})
