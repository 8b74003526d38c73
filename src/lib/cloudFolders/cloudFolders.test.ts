import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { cut, failures } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { localNeeds } from '../../../test/support/cloudFolders/localNeeds'
import { readTree, writeTree } from '../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { CloudFolderEvent } from '../../types'
import { createFileQueue } from '../base/files/fileQueue'
import { createProjectList } from '../projects/projectList'
import { createCloudFolderService, maySyncByItself } from './cloudFolders'
import { createComputers } from './computers'

const PICKER = 'GET /api/business/workspace-picker'

async function atWork() {
  const client = await connectedClient()
  const home = temporaryFolder()
  const root = join(home, 'garden')
  writeTree(root, { 'a.txt': 'a' })
  const stored = { dataFolder: home, queueFileOperation: createFileQueue().queueFileOperation }
  const projects = createProjectList({
    ...stored,
    neighbours: { cloudFolders: { refresh: async () => {} } },
    whoIsIn: async () => '',
  })
  await projects.writeProjects(() => [{ id: 'p1', kind: 'local', name: 'garden', path: root, addedAt: 1 }])
  const events: CloudFolderEvent[] = []
  const signedIn = { id: 'ann' }
  const service = createCloudFolderService({
    local: localNeeds(home),
    platform: process.platform,
    computers: createComputers({
      ...stored,
      backend: client,
      mainAccountForRequest: async () => ({
        backendUrl: client.url,
        authToken: signInOf(signedIn.id).token,
        userId: signedIn.id,
      }),
      readProjectsAsync: projects.readProjectsAsync,
      neighbours: { wakeComputer: async () => ({ ok: true }) },
    }),
    projects,
    broadcastCloudFolder: event => events.push(event),
    logTelemetry: () => {},
  })
  const link = async () => (await projects.listProjects())[0]!.cloudFolder
  const { backend } = client
  const sync = service.startCloudFolderSync
  return { ...service, sync, backend, home, root, events, link, projects, signedIn }
}

test('the first sync creates the personal computer, and two who ask at once share it', async () => {
  const { sync, backend, root, events, link, cloudFolderComputers, detachCloudFolder } = await atWork()
  const computer = backend.computers.ofPerson()
  computer.status = 'missing'
  expect(await sync('p1', 'team:a b')).toEqual({ ok: false, needsComputer: true })
  expect((await cloudFolderComputers()).computers).toMatchObject([
    { id: 'personal', setup: true, totalBytes: 20 * 2 ** 30, usedBytes: null },
    { id: 'team:acme', name: 'Acme', totalBytes: null },
  ])

  // Large enough for several parts in each direction.
  const twin = join(computer.folder, 'projects/garden')
  const [up, down] = [randomBytes(4 * 2 ** 20), randomBytes(4 * 2 ** 20)]
  writeTree(root, { up })
  writeTree(twin, { down })
  events.length = 0
  const [first, second, refused] = await Promise.all([
    sync('p1', 'personal'),
    sync('p1'),
    detachCloudFolder('p1'),
  ])
  expect(first).toMatchObject({ ok: true, computerName: 'Your computer' })
  expect(second).toBe(first)
  expect(refused).toEqual({ ok: false, error: 'It is syncing right now. Try again in a moment.' })
  expect([readFileSync(join(twin, 'up')).equals(up), readFileSync(join(root, 'down')).equals(down)]).toEqual([
    true,
    true,
  ])
  expect(events.map(event => (event.kind === 'progress' ? event.step : event.kind)).join(' ')).toBe(
    'starting waking awake reading receiving received sending sent checking done result',
  )
  const writes = backend.requests.filter(({ route }) => route.startsWith('PUT'))
  expect(new Set(writes.map(({ body }) => body.auto_commit))).toEqual(new Set([false]))
  expect(await link()).toMatchObject({
    computerId: 'personal',
    remoteDir: 'projects/garden',
    match: true,
    files: 3,
  })
  expect((await cloudFolderComputers()).computers?.[0]).toMatchObject({
    setup: false,
    folders: 1,
    usedBytes: expect.any(Number),
  })
})

test('two folders of one name keep apart on one computer', async () => {
  const { sync, backend, home, projects } = await atWork()
  const files = { work: { 'index.txt': 'work' }, play: { 'index.txt': 'play' } }
  for (const place of ['work', 'play'] as const) writeTree(join(home, place, 'app'), files[place])
  const row = (id: string) => ({
    id,
    kind: 'local' as const,
    name: 'app',
    path: join(home, id, 'app'),
    addedAt: 1,
  })
  await projects.writeProjects(() => [row('work'), row('play')])
  const inCloud = (name: string) => readTree(join(backend.computers.ofPerson().folder, 'projects', name))

  await Promise.all([sync('work', 'personal'), sync('play', 'personal')])
  const names = Object.fromEntries(
    (await projects.listProjects()).map(({ id, cloudFolder }) => [id, cloudFolder!.remoteDir.slice(9)]),
  )
  expect(Object.values(names).sort()).toEqual(['app', 'app-2'])
  for (const place of ['work', 'play'] as const) {
    expect(await sync(place)).toMatchObject({ ok: true, sent: 0, received: 0 })
    expect([readTree(join(home, place, 'app')), inCloud(names[place]!)]).toEqual([files[place], files[place]])
  }
})

test('a link is its person’s: for the next one nothing is synced until they choose', async () => {
  const { sync, backend, link, projects, signedIn, cloudFolderComputers } = await atWork()
  await sync('p1', 'personal')
  signedIn.id = 'ben'
  expect(await sync('p1')).toEqual({ ok: false, needsComputer: true })
  expect(readTree(backend.computers.ofPerson('ben').folder)).toEqual({})
  expect((await cloudFolderComputers()).computers?.[0]).toMatchObject({ folders: 0, usedBytes: null })

  // A link as earlier versions saved it.
  const { owner, ...unowned } = (await link())!
  expect(owner).toMatch(/^[\da-f]{64}$/)
  await projects.writeProjects(([project]) => [{ ...project!, cloudFolder: unowned }])
  expect(await sync('p1')).toEqual({ ok: false, needsComputer: true })
  signedIn.id = 'ann'
  expect(await sync('p1')).toMatchObject({ ok: true })
  expect(await link()).toMatchObject({ owner })
})

test('a team computer is asked for anew at every sync', async () => {
  const { sync, backend } = await atWork()
  expect(await sync('p1', 'team:acme')).toMatchObject({ ok: true, computerName: 'Acme' })
  expect(readTree(backend.computers.ofBusiness().folder)).toEqual({ 'projects/garden/a.txt': 'a' })
  const viewer = { id: 'acme', workspace_id: 'acme-main', role: 'viewer', computer_status: 'running' }
  backend.next(PICKER, [viewer], failures.broken)
  expect(await sync('p1')).toMatchObject({
    needsComputer: true,
    error: 'That team computer is not available to this account.',
  })
  expect(await sync('p1')).toEqual({ ok: false, error: 'Could not reach your team computers. Try again.' })
})

test('the list has the computers that answer, and fails only when none does', async () => {
  const { cloudFolderComputers, backend } = await atWork()
  backend.next('GET /api/ai-computer/user/status', failures.broken, failures.broken)
  backend.next(PICKER, failures.broken)
  expect(await cloudFolderComputers()).toMatchObject({
    ok: false,
    error: 'Could not load your computers. Try again.',
  })
  expect((await cloudFolderComputers()).computers).toMatchObject([{ id: 'team:acme' }])
})

test.each([
  [{ TARQUEN_UI_SMOKE: '0' }, true],
  [{ TARQUEN_CLOUD_FOLDER_AUTO: '0' }, false],
  [{ TARQUEN_AGENT_RUN: '1' }, false],
  [{ TARQUEN_UI_SMOKE_FAST: '1' }, false],
])('with %j, syncing by itself is %s', (env, expected) => expect(maySyncByItself(env)).toBe(expected))

test('a sync tells of a lost connection, gets over one cut upload, and clears what old transfers left', async () => {
  const { sync, backend, link } = await atWork()
  const transfer = (digit: string) =>
    join(backend.computers.ofPerson().folder, '.nuvro-cloud', digit.repeat(32))
  for (const digit of '01') writeTree(transfer(digit), { 'in/part-0000': 'half' })
  utimesSync(transfer('0'), 0, 0)

  backend.next('POST /api/ai-computer/terminal', cut('half an answer'))
  expect((await sync('p1', 'personal')).error).toMatch(/^The connection to the cloud computer was lost/)
  backend.next('PUT /api/ai-computer/file', cut('half an answer'))
  expect(await sync('p1', 'personal')).toMatchObject({ ok: true, sent: 1 })
  expect([transfer('0'), transfer('1')].map(existsSync)).toEqual([false, true])

  expect(await link()).toMatchObject({ match: true })
  backend.next('POST /api/ai-computer/terminal', cut('half an answer'))
  expect((await sync('p1')).ok).toBe(false)
  expect(await link(), 'for a window that opens later').toMatchObject({ match: false, files: 1 })
})
