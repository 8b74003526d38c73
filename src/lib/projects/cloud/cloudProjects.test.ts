import { join } from 'node:path'
import { expect, test } from 'vitest'
import { failures, json, refuse } from '../../../../test/fakes/backend/answers'
import { signInOf } from '../../../../test/fakes/backend/tokens'
import { accountAtWork } from '../../../../test/support/account'
import { noProjectsNeighbours } from '../../../../test/support/neighbours'
import { sharedCopiesAtWork } from '../../../../test/support/sharedCopiesAtWork'
import { accountOwner } from '../../backend/accountOwner'
import { createFileQueue } from '../../base/files/fileQueue'
import type { Fields } from '../../base/json/fields'
import { createThreadStore } from '../../threads/threadStore'
import { createProjectList } from '../projectList'
import { validateArtifact } from './artifacts'
import { createCloudWorkspaces } from './cloudWorkspaces'
import { createWorkspaceSources } from './fetchWorkspaces'
import { createFirstProjects } from './firstProjects'
import { createCloudLocalBusinessService } from './localBusinesses'

const PICKER = 'GET /api/business/workspace-picker'
const WORKSPACE = '/api/business/acme/workspaces/acme-main'
const named = (...names: string[]) => names.map(name => ({ id: name, name, workspace_id: `${name}-main` }))

async function signedIn(folders: string[] = []) {
  const { account, backend, client, home, requestsTo, writeCredentials } = await accountAtWork()
  writeCredentials(signInOf('ann'))
  const { getConfigPayloadAsync } = account
  const shared = {
    dataFolder: join(home, '.tarquen'),
    ...createFileQueue(),
    logTelemetry: () => {},
    getConfigPayloadAsync,
  }
  const projects = createProjectList({
    ...shared,
    neighbours: noProjectsNeighbours,
    whoIsIn: async () => accountOwner(await getConfigPayloadAsync({ includeCli: false })),
  })
  await projects.writeProjects(() =>
    folders.map(id => ({ id, kind: 'local', name: id, path: `/${id}`, addedAt: 1 })),
  )
  const threads = createThreadStore(shared)
  const sources = createWorkspaceSources({ backend: client, fallbackPickerUrl: '' })
  const workspaces = createCloudWorkspaces({ ...shared, ...sources, ...projects })
  const first = createFirstProjects({ ...shared, ...threads, projects, workspaces })
  const person = { backendUrl: client.url, authToken: client.token, userId: 'ann' }
  const { sharedCopies, kept } = sharedCopiesAtWork()
  const businesses = createCloudLocalBusinessService({
    ...client,
    projects,
    loadAccount: async () => ({ ...person }),
    sharedCopies,
  })
  const work = { account, backend, businesses, client, first, kept, person, projects, requestsTo }
  return { ...work, sources, threads, workspaces }
}

test('the picker shows what it knows at once, and adds a workspace only once', async () => {
  const { backend, client, person, projects, workspaces } = await signedIn(['garden'])
  backend.next(PICKER, failures.broken)
  backend.next('GET /api/ai-computer/user/status', failures.broken)
  expect(await workspaces.list()).toEqual({ ok: false, error: 'Service unavailable', workspaces: [] })

  const { workspaces: rows } = await workspaces.list()
  expect(rows).toMatchObject([
    { id: 'agent-1', ready: true },
    { id: 'business:acme', ready: false, detail: 'owner' },
  ])
  await expect
    .poll(() => workspaces.readCloudWorkspacesCacheAsync(person))
    .toMatchObject({ workspaces: rows })
  client.forgetApiJsonCache()
  backend.next(PICKER, failures.silent)
  expect(await workspaces.list()).toMatchObject({ cached: true, workspaces: rows })

  for (const index of [1, 0, 1]) await workspaces.addAsProject(rows[index]!)
  expect((await projects.listProjects()).map(({ name }) => name)).toEqual([
    'Acme',
    'Personal computer',
    'garden',
  ])
})

test('nobody sees the workspaces of the person before, or begins with one', async () => {
  const { account, backend, first, person, workspaces } = await signedIn()
  expect((await workspaces.list()).workspaces).toHaveLength(2)
  await expect
    .poll(() => workspaces.readCloudWorkspacesCacheAsync(person))
    .toMatchObject({ workspaces: [{}, {}] })
  await account.saveNuvroCreds(signInOf('ben'))
  backend.next('GET /api/ai-computer/user/status', {}, {})
  backend.next(PICKER, [], [])
  expect(await workspaces.list()).toEqual({ ok: true, workspaces: [] })
  expect(await first.bootstrapCloudProject()).toEqual({ ok: false, reason: 'no_business_workspace' })
})

test('a cloud project is its person’s, and waits for them while somebody else is signed in', async () => {
  const { account, first, projects } = await signedIn(['garden'])
  await projects.writeProjects(list => [
    ...list,
    { id: 'c1', kind: 'cloud', name: 'From before', addedAt: 1 },
  ])
  const names = async () => (await projects.listProjects()).map(({ name }) => name)
  expect(await names()).toEqual(['garden', 'From before'])
  await account.saveNuvroCreds(signInOf('ben'))
  expect(await names()).toEqual(['garden'])
  await projects.writeProjects(() => [])
  expect(await first.bootstrapPersonalProject()).toMatchObject({ ok: true, project: { name: 'Ben' } })
  await account.saveNuvroCreds(signInOf('ann'))
  expect(await names()).toEqual(['From before'])
})

test('a business computer that does not answer says so in its own row', async () => {
  const { backend, client, sources } = await signedIn()
  backend.next('GET /api/business/', [{ id: 'acme', member_count: 3 }, { id: 'b', status: 'sleeping' }, {}])
  backend.next('GET /api/business/b/ai-computer/status', failures.broken)
  expect(await sources.fetchBusinessComputers(client.url, client.token)).toMatchObject([
    { ready: true, status: 'running', detail: '3 members' },
    { ready: false, status: 'off', detail: 'Service unavailable' },
  ])
})

test.each([
  [[], { reason: 'no_business_workspace' }],
  [['a', 'primary'], { reason: 'multiple_workspaces' }],
  [['a', 'Primary Studio'], { project: { name: 'Primary Studio' } }],
  [['a'], { project: { name: 'a' }, threadId: 'start_here' }],
])('a first project among the businesses %j', async (names, answer) => {
  const { backend, first } = await signedIn()
  backend.next(PICKER, named(...names))
  expect(await first.bootstrapCloudProject()).toMatchObject(answer)
})

test('a project that is added while the backend is asked stays the only one', async () => {
  const { backend, first, projects } = await signedIn()
  backend.next(PICKER, async response => {
    await Promise.all([first.bootstrapPersonalProject(), first.bootstrapPersonalProject()])
    json(named('a'))(response)
  })
  expect(await first.bootstrapCloudProject()).toEqual({ ok: false, reason: 'projects_exist' })
  expect(await first.bootstrapTalkFirstProject()).toMatchObject({ created: false })
  expect(await projects.listProjects()).toMatchObject([{ name: 'Ann' }])
})

test('three projects can be bound, each to a business of its own', async () => {
  const { backend, businesses, person } = await signedIn(['a', 'b', 'c', 'd'])
  backend.next(PICKER, ...Array(8).fill(named('a', 'b', 'c', 'd')))
  const link = async (projectId: string, businessId = projectId) => {
    const answer = await businesses.link({ projectId, businessId })
    return answer.ok || answer.code
  }
  expect(
    await Promise.all([
      link('a'),
      link('b'),
      link('c'),
      link('d'),
      link('a', 'b'),
      link('a', 'd'),
      link('a', 'x'),
    ]),
  ).toEqual([true, true, true, 'binding_limit', 'business_already_linked', true, 'not_authorized'])
  const status = async () => (await businesses.list()).bindings[0]?.status
  expect([await status(), await status()]).toEqual(['authorized', 'membership_changed'])
  person.userId = 'bob'
  expect(await status()).toBe('different_account')
  person.authToken = ''
  expect(await businesses.unlink({ projectId: 'a' })).toMatchObject({ ok: true })
  expect(await businesses.list()).toMatchObject({
    code: 'signed_out',
    bindings: Array(2).fill({ status: 'membership_unknown' }),
  })
})

test('a text counts as published only when the same account has read it back', async () => {
  const { backend, businesses, person, requestsTo } = await signedIn(['garden'])
  const publish = (relativePath = 'notes/a.md') =>
    businesses.publish({ projectId: 'garden', relativePath, content: 'Hello' })
  const none = refuse(404, 'No such file')
  expect(await publish()).toMatchObject({ code: 'binding_missing' })
  await businesses.link({ projectId: 'garden', businessId: 'acme' })
  expect(await publish('my-token.txt')).toMatchObject({ code: 'unsafe_artifact_path' })
  expect(requestsTo('/sync')).toEqual([])
  expect(await publish()).toMatchObject({ evidence: { verified: true, workspaceId: 'acme-main' } })

  backend.next(
    `POST ${WORKSPACE}/sync`,
    { results: [{ path: '/notes/a.md', status: 'failed' }] },
    failures.cut,
  )
  expect(await publish()).toMatchObject({ code: 'publish_unconfirmed' })
  expect(await publish()).toMatchObject({ code: 'publish_uncertain' })
  backend.next(`GET ${WORKSPACE}/file`, none, { content: 'Hello\n' }, none, response => {
    person.userId = 'bob'
    json({ content: 'Hello' })(response)
  })
  expect(await publish()).toMatchObject({ code: 'publish_unconfirmed' })
  expect(await publish()).toMatchObject({ code: 'publish_uncertain' })
  expect(await publish()).toMatchObject({ code: 'different_account' })
})

test('what a colleague wrote in the workspace is replaced only once the person has agreed to that', async () => {
  const { backend, businesses, kept, requestsTo } = await signedIn(['garden'])
  await businesses.link({ projectId: 'garden', businessId: 'acme' })
  const publish = (content: string, replaces?: string) =>
    businesses.publish({ projectId: 'garden', relativePath: 'a.md', content, replaces }) as Promise<Fields>
  await publish('One')
  expect(await publish('Two')).toMatchObject({ ok: true })

  const theirs = { content: 'Theirs' }
  backend.next(`GET ${WORKSPACE}/file`, theirs, { content: 'Theirs, later' }, { content: 'Theirs, later' })
  const { code, unseen } = await publish('Three')
  expect(code).toBe('changed_elsewhere')
  const later = await publish('Three', String(unseen))
  expect([later.code, kept, requestsTo('/sync').length]).toEqual(['changed_elsewhere', [], 2])
  expect(await publish('Three', String(later.unseen))).toMatchObject({ ok: true })
  expect(kept).toEqual([`${join('/garden', 'a.md')}: Theirs, later`])
})

test('what may be published', () => {
  const codeOf = (path: string, text = '') => {
    const checked = validateArtifact(path, text)
    return checked.ok || checked.code
  }
  for (const path of [
    '../a.md',
    '/a.md',
    '.x/a.md',
    'a//b.md',
    'Config.json',
    'a.pdf',
    'a:b.md',
    'a%20b.md',
    'a\nb.md',
  ])
    expect(codeOf(path), path).toBe('unsafe_artifact_path')
  for (const text of ['myPassword: "12345678"', 'Authorization: Bearer abcdefgh', `sk-${'a'.repeat(20)}`])
    expect(codeOf('a.md', text), text).toBe('artifact_secret')
  expect(codeOf('mytoken.txt', 'password=1234567')).toBe(true)
  expect([codeOf('ä.md', 'é'.repeat(131_072)), codeOf('a.md', 'é'.repeat(131_073))]).toEqual([
    true,
    'artifact_size',
  ])
})
