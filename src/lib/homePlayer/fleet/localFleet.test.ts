import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { failures, refuse } from '../../../../test/fakes/backend/answers'
import { connectedClient } from '../../../../test/fakes/backend/connectedClient'
import { fleetOf } from '../../../../test/fakes/backend/routes/localFleet'
import { PATIENT } from '../../../../test/support/homePlayerAtWork'
import { sharedCopiesAtWork } from '../../../../test/support/sharedCopiesAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Project } from '../../../types'
import type { ApiJson } from '../../backend/apiJson'
import { sha256 } from '../../base/sha256'
import { createCloudLocalBusinessService } from '../../projects/cloud/localBusinesses'
import type { AnswerRequest } from '../helper/protocol'
import { stoppable } from '../helper/stoppable'
import type { HomePlayer } from '../homePlayer'
import { canonicalResultHash } from './canonicalHash'
import { createLocalFleet, type LocalFleetNeeds } from './localFleet'

const BASE = '/api/business/acme/workspaces/acme-main/local-fleet'
const projectId = 'p1'

/** A project that works for a business of the fake backend, and a model that behaves as `model` says. */
async function fleetAtWork(options: Partial<LocalFleetNeeds> = {}) {
  const client = await connectedClient()
  const { backend } = client
  const account = { backendUrl: client.url, authToken: client.token, userId: 'ann' }
  const [path, folder] = [temporaryFolder(), temporaryFolder()]
  let rows = [{ id: projectId, kind: 'local', name: 'vineyard', path }] as Project[]
  const afterAnswer = new Map<string, () => unknown>()
  const apiJson: ApiJson = async (url, route, request) => {
    const answer = await client.apiJson(url, route, request)
    const last = route.split('/').at(-1)!
    const happens = afterAnswer.get(last)
    afterAnswer.delete(last)
    await happens?.()
    return answer
  }
  const needs = { apiJson, loadAccount: async () => ({ ...account }), readProjectsAsync: async () => rows }
  const writeProjects = async (change: (list: Project[]) => Project[]) => (rows = change(rows))
  const businesses = createCloudLocalBusinessService({
    ...needs,
    projects: { ...needs, writeProjects } as never,
    sharedCopies: sharedCopiesAtWork().sharedCopies,
  })
  await businesses.link({ projectId, businessId: 'acme' })

  const model = { hangs: false, finish: 'stop', state: 'ready' }
  const answer = vi.fn(({ onDelta }: AnswerRequest) =>
    stoppable(async signal => {
      onDelta?.('Dear friend, ')
      if (model.hangs) await new Promise(stopped => signal.addEventListener('abort', stopped))
      onDelta?.('welcome.')
      return { tokens: 3, finish: model.finish }
    }),
  )
  const player = {
    answer,
    status: async () => model,
    installation: { revision: 'r1' },
  } as unknown as HomePlayer
  /** A new worker with the same files, as after a restart. */
  const start = () =>
    createLocalFleet({ ...needs, folder, businesses, getHomePlayer: () => player, ...options })
  const { offers } = fleetOf(backend.computers)
  const [first, second] = offers.map(({ task }) => ({ projectId, taskId: String(task.task_id) }))

  return {
    ...start(),
    ...{ start, backend, account, model, answer, offers, path, folder, afterAnswer },
    first: first!,
    second: second!,
    /** The backend acts, but its answer is lost. */
    loseAnswerTo: (last: string) => afterAnswer.set(last, () => Promise.reject(new Error('socket hang up'))),
    sent: (last: string) =>
      backend.requests
        .filter(({ route }) => route.startsWith('POST') && route.endsWith(last))
        .map(({ body }) => body),
    isDrafting: () => expect.poll(() => answer.mock.calls.length, PATIENT).toBe(1),
    transcriptOf: (artifactPath = '') =>
      JSON.parse(readFileSync(join(path, artifactPath.replace(/md$/, 'json')), 'utf8')),
  }
}

async function lentFleet(options?: Partial<LocalFleetNeeds>) {
  const fleet = await fleetAtWork(options)
  expect(await fleet.tasks.register({ projectId })).toMatchObject({ ok: true, status: 'ready' })
  return fleet
}

test('a result has one hash, whatever the order of its keys', () => {
  expect(canonicalResultHash({ b: [2, { d: null, C: 'é' }], a: 1 })).toBe(
    sha256('{"a":1,"b":[2,{"C":"é","d":null}]}'),
  )
})

test('one device key is sent until the registration is answered', async () => {
  const { tasks, isMember, backend, model, loseAnswerTo, sent } = await fleetAtWork()
  const register = () => tasks.register({ projectId })
  model.state = 'unsigned'
  expect((await register()).error).toMatch(/^Set up the local Home model/)
  model.state = 'ready'
  backend.next(`POST ${BASE}/devices`, refuse(404, 'Not found'))
  expect(await register()).toMatchObject({ status: 'unavailable', code: 'endpoint_unavailable' })
  loseAnswerTo('devices')
  expect(await register()).toMatchObject({ status: 'blocked', code: 'cloud_unavailable' })
  expect(await tasks.list({ projectId })).toMatchObject({ ok: false, status: 'registration_required' })
  expect(await isMember()).toBe(false)

  expect(await register()).toMatchObject({ status: 'ready' })
  expect(sent('devices').map(body => body.device_key)).toEqual(Array(3).fill(sent('devices')[0]!.device_key))
  expect(await isMember()).toBe(true)
})

test('a creation in doubt is repeated under its id, and one that was refused is dropped', async () => {
  const { tasks, backend, first, offers, loseAnswerTo } = await lentFleet()
  const create = (title?: string) => tasks.create({ projectId, title, description: title })
  expect((await create('x'.repeat(201))).code).toBe('invalid_draft')
  loseAnswerTo('tasks')
  expect((await create('Menu')).status).toBe('pending_creation')
  expect((await create('Another')).code).toBe('creation_pending')
  expect((await tasks.run(first)).status).toBe('pending_creation')
  for (const status of [401, 404]) {
    backend.next(`POST ${BASE}/tasks`, refuse(status, 'Turned away'))
    expect((await create('Menu')).status).toBe('pending_creation')
  }
  expect(await create()).toMatchObject({ status: 'ready', tasks: [{ title: 'Menu', state: 'open' }] })
  expect(offers).toHaveLength(3)

  backend.next(`POST ${BASE}/tasks`, refuse(422, 'Inner words'))
  expect(JSON.stringify(await create('Refused'))).not.toContain('Inner words')
  expect((await tasks.run(first)).status).toBe('review')
})

test('only open drafting tasks of this workspace that need no approval are listed or run', async () => {
  const { tasks, offers, first, second } = await lentFleet()
  const { task } = offers[0]!
  const { local_fleet: fleet } = task as { local_fleet: object }
  for (const other of [
    { engine: 'cloud' },
    { local_fleet: { ...fleet, workspace_id: 'other' } },
    { local_fleet: { ...fleet, capability: 'shell' } },
  ])
    offers.push({ task: { ...task, ...other } })
  task.needs_approval = true
  expect((await tasks.list({ projectId })).tasks).toMatchObject([{ taskId: second.taskId }])
  expect((await tasks.run(first)).code).toBe('unsupported_task')
})

test('a run leaves its draft in the project and in the workspace, and completes with the proof', async () => {
  const { tasks, backend, first, path, folder, sent, transcriptOf } = await lentFleet()
  const view = await tasks.run(first)
  const { artifactPath = '' } = view.current!
  const { runId } = transcriptOf(artifactPath)

  expect(view).toMatchObject({ ok: true, status: 'review', current: { summary: 'Dear friend, welcome.' } })
  expect(artifactPath).toBe(`nuvro/local-results/task-${first.taskId}-${runId}.md`)
  for (const root of [path, backend.computers.ofBusiness().folder])
    expect(readFileSync(join(root, artifactPath), 'utf8')).toBe('Dear friend, welcome.')
  const evidence = { engine_version: 'r1', readback: { sha256: sha256('Dear friend, welcome.'), bytes: 21 } }
  expect(sent('complete')).toMatchObject([
    { idempotency_key: `draft:${runId}`, outcome: 'done', result: { evidence } },
  ])
  const { device, current } = JSON.parse(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8'))
  expect(JSON.stringify(view)).not.toMatch(new RegExp(`${device.key}|${current.token}`))
  expect((await tasks.run(first)).error).toMatch(/^This task already has a saved run/)
  expect((await tasks.release(first)).error).toMatch(/^The task already completed/)
})

test.each([
  ['is stopped', { hangs: true }, { errorCode: 'run_cancelled', output: '' }],
  [
    'runs out of tokens',
    { finish: 'length' },
    { errorCode: 'incomplete_output', output: 'Dear friend, welcome.' },
  ],
])('a draft that %s completes as blocked', async (_, behaviour, transcript) => {
  const { tasks, model, first, second, sent, isDrafting, transcriptOf } = await lentFleet()
  Object.assign(model, behaviour)
  const running = tasks.run(first)
  if (model.hangs) {
    await isDrafting()
    expect([(await tasks.run(second)).code, (await tasks.release(first)).code]).toEqual(['busy', 'busy'])
    expect((await tasks.cancel(first)).status).toBe('stopping')
  }
  const { status, current } = await running
  expect([status, sent('complete')[0]?.outcome]).toEqual(['blocked', 'blocked'])
  expect(transcriptOf(current?.artifactPath)).toMatchObject(transcript)
  expect((await tasks.release(first)).status).toBe('released')
})

test.each([
  ['lease_lost', { heartbeatMs: 5 }],
  ['run_timeout', { draftLimitMs: 20 }],
])('after %s nothing is delivered', async (code, limits) => {
  const { tasks, backend, model, first, path, sent } = await lentFleet(limits)
  model.hangs = true
  backend.next(`POST ${BASE}/tasks/${first.taskId}/heartbeat`, { ok: false })
  expect(await tasks.run(first)).toMatchObject({ status: 'blocked', code })
  expect([existsSync(join(path, 'nuvro')), sent('sync'), sent('complete')]).toEqual([false, [], []])
  expect((await tasks.release(first)).status).toBe('released')
})

test('a stop is heeded during the claim, and comes too late during the delivery', async () => {
  const { tasks, first, second, afterAnswer, answer } = await lentFleet()
  const stops: unknown[] = []
  for (const step of ['claim', 'sync'])
    afterAnswer.set(step, async () => stops.push(await tasks.cancel(first)))
  expect(await tasks.run(first)).toMatchObject({ status: 'blocked', code: 'run_cancelled' })
  expect(answer).not.toHaveBeenCalled()
  await tasks.release(first)
  expect((await tasks.run(second)).status).toBe('review')
  expect(stops).toMatchObject([{ status: 'stopping' }, { code: 'draft_finished' }])
})

test.each([
  ['claim', 'pending_claim', 'blocked', 0],
  ['sync', 'pending_result', 'review', 1],
  ['complete', 'pending_completion', 'review', 1],
])(
  'a lost answer to %s is settled after a restart, without drafting again',
  async (step, cutOff, settled, drafts) => {
    const { tasks, start, first, second, answer, loseAnswerTo, sent } = await lentFleet()
    loseAnswerTo(step)
    expect(await tasks.run(first)).toMatchObject({ ok: false, status: cutOff })
    const restarted = start().tasks
    expect((await restarted.run(second)).error).toMatch(/^Reconcile or release/)
    expect((await restarted.reconcile(second)).code).toBe('task_mismatch')
    expect((await restarted.reconcile(first)).status).toBe(settled)
    expect([answer.mock.calls.length, sent('sync').length, sent('complete').length]).toEqual([
      drafts,
      drafts,
      drafts,
    ])
  },
)

test.each([
  ['never arrived', failures.cut],
  ['was refused', { ok: false, code: 'already_claimed' }],
])('a claim that %s can be released', async (_, refusal) => {
  const { tasks, backend, first, second } = await lentFleet()
  backend.next(`POST ${BASE}/tasks/${first.taskId}/claim`, refusal)
  expect((await tasks.run(first)).status).toBe('pending_claim')
  expect(await tasks.reconcile(first)).toMatchObject({ status: 'blocked', code: 'lease_lost' })
  expect((await tasks.release(first)).status).toBe('released')
  expect((await tasks.run(second)).status).toBe('review')
})

test.each(['project', 'workspace'])('a draft that was changed in the %s is not completed', async place => {
  const { tasks, backend, first, path, offers, loseAnswerTo, sent } = await lentFleet()
  loseAnswerTo('sync')
  const { current } = await tasks.run(first)
  writeFileSync(
    join(place === 'project' ? path : backend.computers.ofBusiness().folder, current!.artifactPath!),
    'Edited',
  )
  expect((await tasks.reconcile(first)).status).toBe('pending_result')
  offers[0]!.lease!.expires_at = new Date(0).toISOString()
  expect([(await tasks.reconcile(first)).status, (await tasks.release(first)).status]).toEqual([
    'blocked',
    'released',
  ])
  expect(sent('complete')).toEqual([])
})

test('nothing more is sent once the identity has changed, and a damaged record is left as it is', async () => {
  const { tasks, account, first, folder, afterAnswer, sent } = await lentFleet()
  const { backendUrl } = account
  afterAnswer.set('tasks?limit=50', () => Object.assign(account, { backendUrl: `${backendUrl}/` }))
  expect([(await tasks.run(first)).code, sent('claim')]).toEqual(['account_changed', []])

  account.backendUrl = backendUrl
  const file = join(folder, readdirSync(folder)[0]!)
  const damaged = readFileSync(file, 'utf8').replace('"accountId":"ann"', '"accountId":"bob"')
  writeFileSync(file, damaged)
  expect(await tasks.release(first)).toMatchObject({ status: 'unavailable', code: 'recovery_invalid' })
  expect(readFileSync(file, 'utf8')).toBe(damaged)
})
