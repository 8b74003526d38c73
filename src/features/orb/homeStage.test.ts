import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createOrbFeedGlance } from '../../lib/orb/feedGlance'
import { createThreadStore } from '../../lib/threads/threadStore'
import { homeStageFeature } from './homeStage'

function atWork(files: Record<string, string>) {
  const projectPath = temporaryFolder()
  writeTree(projectPath, files)
  const { bridge, tarquen } = fakeBridge()
  const threads = createThreadStore({ dataFolder: temporaryFolder(), ...createFileQueue() })
  const world = { time: Date.parse('2026-03-04T12:00:00Z'), isPresent: true }
  const logTelemetry = vi.fn()
  homeStageFeature({
    bridge,
    threads,
    logTelemetry,
    isTrustedSender: () => true,
    safeProjectPathAsync: async path => (path === projectPath ? path : null),
    orbFeedGlance: createOrbFeedGlance({ readCards: async () => ({ ok: false }) }),
    isPersonPresent: async () => world.isPresent,
    now: () => world.time,
  })
  return { tarquen, projectPath, threads, world, logTelemetry }
}

test('a greeting is read from the project, logged once a minute for a present person, and never fails', async () => {
  const { tarquen, projectPath, threads, world, logTelemetry } = atWork({
    '.nuvro/state/tasks.projection.json': JSON.stringify({
      schema: 'nuvro.task_projection.v1',
      tasks: [{ title: 'Sow', status: 'review' }],
    }),
    '.nuvro/state/member-loops/ava.latest.json': '{"member":"ava"}',
    '.nuvro/state/member-loops/ben.latest.json': '{"mem',
  })
  const greet = async () => (await tarquen.getOrbContext(projectPath, 'p')).beats[0]
  expect(await greet()).toBe('One task waits for review. One member loop ran recently.')
  const logged = []
  for (const [seconds, isPresent] of [
    [30, true],
    [30, false],
    [0, true],
  ] as const) {
    Object.assign(world, { time: world.time + seconds * 1000, isPresent })
    await greet()
    logged.push(logTelemetry.mock.calls.length)
  }
  expect(logged).toEqual([1, 1, 2])
  vi.spyOn(threads, 'listThreadsAsync').mockRejectedValue(new Error('gone'))
  expect(await greet()).toBe("I couldn't read the project. Say what you need.")
})

test('no move names a chat with the model on this computer, as its words would go to an engine', async () => {
  const { tarquen, projectPath, threads, world } = atWork({})
  const chat = { id: 't', projectId: 'p', createdAt: 1, updatedAt: world.time, messages: [] }
  await threads.writeThread({ ...chat, title: 'My debts', backend: 'home' })
  expect(JSON.stringify(await tarquen.getOrbContext(projectPath, 'p'))).not.toContain('My debts')
})

test.each([
  [{}, ''],
  [{ 'now.md': 'Beans' }, 'Beans\n'],
  [{ 'now.md': 'Beans\n' }, 'Beans\n'],
])('a choice gets a line of its own in %j, and its words stay out of the log', async (files, before) => {
  const { tarquen, projectPath, logTelemetry } = atWork(files)
  const choice = { projectPath, label: 'plan\n today', source: 'key', index: 1.5 } as const
  await tarquen.recordOrbChoice(choice)
  expect(logTelemetry.mock.calls).toEqual([['orb_option', { ok: true, source: 'key', index: null }]])
  expect(await tarquen.recordOrbChoice({ ...choice, label: ' ' })).toMatchObject({
    error: 'invalid root or label',
  })
  expect(await tarquen.recordOrbChoice({ ...choice, projectPath: '/' })).toMatchObject({
    error: 'invalid project',
  })
  expect(readFileSync(join(projectPath, 'now.md'), 'utf8')).toBe(`${before}orb: plan today · 2026-03-04\n`)
})

test('the loop feed has the eight newest receipts that can be read', async () => {
  const name = (kind: string, day: number) => `nuvro/runs/${kind}-2026-01-${day}T00-00-00-000Z.json`
  const { tarquen, projectPath } = atWork({
    ...Object.fromEntries(Array.from({ length: 12 }, (_, day) => [name('autoland-tick', 10 + day), '{}'])),
    [name('autoland-tick', 25)]: '{',
    [name('other', 26)]: '{}',
  })
  const { rows } = await tarquen.getOrbLoopFeed(projectPath)
  expect(rows.map(({ at }) => Number(at?.slice(8, 10)))).toEqual([21, 20, 19, 18, 17, 16, 15, 14])
  expect(await tarquen.getOrbLoopFeed('/')).toMatchObject({ ok: false, error: 'invalid project' })
})

test('half an hour of the Team view’s status checks is one row, and leaves the work in sight', async () => {
  const name = (kind: string, minute: number) => `nuvro/runs/${kind}-2026-01-10T00-${minute}-00-000Z.json`
  const checks = Array.from({ length: 30 }, (_, at) => [
    name('team-hub-loop-control', 11 + at),
    '{"action":"status"}',
  ])
  const { tarquen, projectPath } = atWork({
    ...Object.fromEntries(checks),
    [name('autoland-tick', 10)]: '{}',
  })
  const { rows } = await tarquen.getOrbLoopFeed(projectPath)
  expect(rows.map(({ at }) => at?.slice(14, 16))).toEqual(['40', '10'])
})
