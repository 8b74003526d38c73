import { spawnSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { readGmSnapshot } from './gmSnapshot'
import { readTeamLoopPulse } from './loopPulse'
import { readTeamScoreboard } from './scoreboard'

const now = Date.parse('2025-06-09T12:00:00Z')
const today = { now, timeZone: 'America/New_York' }
const FEED = '.nuvro/state/tuskel-feed.jsonl'

function project(files: Record<string, string>) {
  const root = temporaryFolder()
  writeTree(root, files)
  return root
}

const lines = (rows: object[]) => rows.map(row => `${JSON.stringify(row)}\n`).join('')

const receipt = (minutesAgo: number, fields: object = {}) => {
  const finishedAt = new Date(now - minutesAgo * 60_000).toISOString()
  const text = JSON.stringify({ ok: true, finishedAt, executedCount: 0, runnableCount: 0, ...fields })
  return { [`nuvro/runs/team-hub-loop-cadence-${finishedAt.replace(/[:.]/g, '-')}.json`]: text }
}
const failed = (minutesAgo: number, stderr = '') => receipt(minutesAgo, { ok: false, ticks: [{ stderr }] })

test.each([
  [{}, 'off', 'No background team runs yet.'],
  [receipt(2, { executedCount: 2 }), 'working', 'Ran 2 min ago and did 2 pieces of work.'],
  // The clock was a day ahead for a while.
  [
    { ...receipt(-1440, { executedCount: 1 }), ...receipt(2) },
    'idle',
    'Ran 2 min ago and found nothing to do.',
  ],
  [receipt(14), 'idle', 'Ran 14 min ago and found nothing to do.'],
  [
    receipt(14, { ticks: [{ ok: true, summary: { failedActions: [{ error: 'no room' }] } }] }),
    'idle',
    'Ran 14 min ago and could not do its work. One piece of work failed: no room.',
  ],
  [
    receipt(500, { infinite: true, ticks: [{ ok: true, finishedAt: new Date(now - 60_000), summary: {} }] }),
    'idle',
    'Ran 1 min ago and found nothing to do.',
  ],
  [receipt(20), 'off', 'Off. Nothing has run for 20 min.'],
  [receipt(130), 'off', 'Off. Nothing has run for 2 hours.'],
  [receipt(101 * 60), 'off', 'Off. Nothing has run for 4 days.'],
  [receipt(20, { intervalMinutes: 15 }), 'idle', 'Ran 20 min ago'],
  [{ ...receipt(3), ...receipt(1, { finishedAt: undefined }) }, 'idle', 'Ran 3 min ago'],
  [{ ...receipt(1), '.nuvro/state/team-hub-loop-control.json': '{"paused":true}' }, 'idle', 'Paused.'],
  [
    { ...failed(1), ...failed(2), ...receipt(3, { ok: false, executedCount: 1 }), ...failed(4) },
    'idle',
    'Ran 1',
  ],
])('what the pulse says, case %#', async (files, state, reason) => {
  const root = project(files)
  const pulse = await readTeamLoopPulse(root, { now, home: root })
  expect(pulse).toMatchObject({ state, reason: expect.stringContaining(reason) })
})

test('a loop whose process lives is not off, unless it is another project’s', async () => {
  const root = project(receipt(20))
  const stateWith = async (projectPath: string) => {
    writeTree(root, {
      '.tarquen/loop-state.json': JSON.stringify({ on: true, projectPath, pid: process.pid }),
    })
    return (await readTeamLoopPulse(root, { now, home: root })).state
  }
  expect([await stateWith(root), await stateWith('/elsewhere')]).toEqual(['idle', 'off'])
})

test('an endless run whose ticks all fail is stuck', async () => {
  const failedActions = [{ missionId: 'm1', errorCode: 'native_goal_not_started' }]
  const ticks = [3, 2, 1].map(minutesAgo => ({
    ok: true,
    finishedAt: new Date(now - minutesAgo * 60_000),
    summary: { executedCount: 0, runnableCount: 1, failedActions },
  }))
  const root = project(receipt(1, { infinite: true, ticks }))
  expect(await readTeamLoopPulse(root, { now, home: root })).toMatchObject({
    state: 'stuck',
    reason: 'Stuck since Jun 9. One mission needs a Codex goal that this loop cannot start.',
    fixCommand: 'nuvro mission stop m1',
  })
})

test.each([
  ['m-1', 'nuvro mission stop m-1'],
  ['m; rm -r ~', null],
])('a loop that is stuck on the mission %s', async (id, fixCommand) => {
  const blocked = failed(1, JSON.stringify({ code: 'native_goal_not_started', mission_id: id }))
  const root = project({ ...blocked, ...failed(2), ...failed(3), ...failed(1440), ...receipt(3000) })
  expect(await readTeamLoopPulse(root, { now, home: root })).toMatchObject({
    state: 'stuck',
    reason: 'Stuck since Jun 8. One mission needs a Codex goal that this loop cannot start.',
    fixCommand,
    recentTicks: [{}, { error: 'The last tick failed.' }, {}, {}, { error: null }],
  })
})

const event = (kind: string, fields: object = {}) => ({
  schema: 'nuvro.tuskel.member_feed_event.v1',
  kind,
  member: 'ava',
  created_at: '2025-06-09T11:00:00Z',
  ...fields,
})

test('the scoreboard counts the runs of the local day, and a burst of accepts once', async () => {
  const accept = (actor: string, time: string) => ({
    schema: 'nuvro.task_episode.v1',
    rl: { label: 'accepted' },
    action: { actor },
    created_at: `2025-06-09T${time}Z`,
  })
  const feed = [
    event('ask', { member: '', actor: 'bo' }),
    ...['result', 'failed', 'claim'].map(kind => event(kind)),
    event('result', { live_proof: true }),
    event('result', { created_at: '2025-06-09T03:30:00Z' }),
  ]
  const overMidnight = ['03:59:58', '04:00:01', '04:00:04'].map(time => accept('ann', time))
  const accepts = [accept('ann', '09:00:05'), accept('ann', '09:00:00'), accept('bo', '09:00:01')]
  const root = project({
    [FEED]: `${lines(feed)}{"torn`,
    '.nuvro/state/task_episodes.jsonl': lines([...overMidnight, ...accepts, accept('Codex', '10:00:00')]),
  })
  expect(await readTeamScoreboard(root, today)).toMatchObject({
    day: '2025-06-09',
    ticks: 3,
    completed: 1,
    failed: 1,
    accepted: 3,
    scanCapped: false,
    members: [
      { member: 'ava', ticks: 2 },
      { member: 'bo', ticks: 1 },
    ],
  })
})

test('a long feed says that it was cut, and one that can’t be read isn’t counted as empty', async () => {
  const long = project({ [FEED]: lines(Array(20_000).fill(event('result'))) })
  expect(await readTeamScoreboard(long, today)).toMatchObject({ ticks: 4000, scanCapped: true })
  expect((await readGmSnapshot(long, today)).feed).toHaveLength(60)

  const root = temporaryFolder()
  expect(await readGmSnapshot(root)).toMatchObject({ empty: true, scoreboard: { ticks: 0 } })
  mkdirSync(join(root, FEED), { recursive: true })
  await expect(readTeamScoreboard(root)).rejects.toThrow('EISDIR')
})

test('the snapshot shows who works first, and the newest of the day', async () => {
  const asks = JSON.stringify({ needs_user: true, next_step: 'Ask about seeds' })
  const killed = spawnSync('true').pid
  const root = project({
    'nuvro/team/zoe/MEMBER.md': '---\nname: "Zoe"\nrole: Digger\n---\n',
    'nuvro/team/ada/MEMBER.md': '# Ada',
    'nuvro/team/notes/todo.md': 'none',
    '.nuvro/state/member-loops/zoe.lock.json': JSON.stringify({ pid: process.pid, expires_at_ms: now + 1 }),
    '.nuvro/state/member-loops/zoe.latest.json': asks,
    '.nuvro/state/member-loops/ada.lock.json': JSON.stringify({ pid: killed, expires_at_ms: now + 1 }),
    '.nuvro/state/member-loops/ada.latest.json': asks,
    [FEED]: lines([
      event('result', { id: 'a' }),
      event('ask', { id: 'b', created_at: '2025-06-09T11:30:00Z' }),
    ]),
  })
  expect(await readGmSnapshot(root, today)).toMatchObject({
    roster: [
      { name: 'Zoe', role: 'Digger', status: 'working' },
      { name: 'ada', status: 'needs_you', workingOn: 'Ask about seeds' },
    ],
    feed: [
      { id: 'b', ok: false },
      { id: 'a', ok: true },
    ],
    empty: false,
  })
})
