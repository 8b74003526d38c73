import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { events, refuse } from '../../../../test/fakes/backend/answers'
import { signInOf } from '../../../../test/fakes/backend/tokens'
import { accountAtWork } from '../../../../test/support/account'
import type { Fields } from '../../base/json/fields'
import { createDesktopOrbCloud } from './desktopOrbCloud'
import { createOrbBackend } from './orbBackend'
import { createSettingFiles } from './settingFile'

const workspace = { businessId: 'acme', workspaceId: 'acme-main' }
const handoff = { member: 'gardener', title: 'Water', instruction: 'Water the beans', result: 'Wet beans' }
const MISSIONS = 'POST /api/nuvro2/missions'

async function inCloud() {
  const at = await accountAtWork()
  at.writeCredentials(signInOf('ann'))
  const folder = join(at.home, 'orb-cloud')
  const files = createSettingFiles(folder)
  const hooks = { afterWrite: (): unknown => undefined }
  const { invoke } = createDesktopOrbCloud({
    cloud: createOrbBackend({ ...at.account, backend: at.client }),
    files: { ...files, write: (...what) => files.write(...what).then(() => void hooks.afterWrite()) },
    projects: async () => [{ id: 'p' }],
  })
  const act = (action: string, fields: Fields = {}) =>
    invoke({ action, projectId: 'p', workspace, ...fields }, () => true)
  await act('select', { target: 'cloud' })
  const approve = (proposalId = randomUUID()) => act('approve', { handoff, proposalId })
  return { ...at, folder, hooks, act, approve }
}

test('a proposal that is approved twice is one mission, which is followed also from this Mac', async () => {
  const { act, approve, requestsTo } = await inCloud()
  const id = randomUUID()
  const [first, second] = await Promise.all([approve(id), approve(id)])
  expect(second).toEqual(first)
  expect(requestsTo(MISSIONS).map(({ body }) => body.idempotency_key)).toEqual([`orb:desktop:${id}`])
  expect(await act('select', { target: 'this-mac' })).toMatchObject({ workspace })
  expect(await act('poll')).toMatchObject({
    jobs: [{ state: 'done', evidence: ['Done, and noted in the log.'] }],
  })
  await expect(approve()).rejects.toThrow('Cloud is not the selected computer.')
})

test.each([
  [refuse(400, 'No credits'), 'failed', 'failed'],
  [refuse(409, 'Conflict'), 'unknown', 'running'],
  [refuse(503, 'Down'), 'unknown', 'running'],
  [{}, 'unknown', 'running'],
])('a send that is not confirmed (%#) is never repeated', async (answer, state, later) => {
  const { act, approve, backend, requestsTo } = await inCloud()
  backend.next(MISSIONS, answer)
  expect(await approve()).toMatchObject({ job: { state } })
  backend.next('GET /api/nuvro2/missions/by-key', { mission_id: 'm1', status: 'active' })
  expect(await act('poll')).toMatchObject({ jobs: [{ state: later }] })
  expect(requestsTo(MISSIONS)).toHaveLength(1)
})

test('closing the orb between saving and sending sends nothing', async () => {
  const { act, approve, hooks, requestsTo } = await inCloud()
  hooks.afterWrite = () => act('invalidate')
  await approve()
  expect(await act('load')).toMatchObject({
    jobs: [{ state: 'failed', evidence: [expect.stringMatching(/^Not sent/)] }],
  })
  expect(requestsTo(MISSIONS)).toEqual([])
})

test('the newest selection wins, a damaged file is kept, and another account has a setting of its own', async () => {
  const { act, clock, folder, writeCredentials } = await inCloud()
  const [older] = await Promise.allSettled([
    act('select', { target: 'this-mac' }),
    act('select', { target: 'cloud' }),
  ])
  expect(older).toMatchObject({ reason: { message: 'A newer computer selection replaced this one.' } })
  await expect(act('select', { target: 'cloud', workspace: undefined })).rejects.toThrow('authorized')

  const file = join(folder, readdirSync(folder)[0]!)
  writeFileSync(file, '{"jobs": [')
  await expect(act('select', { target: 'cloud' })).rejects.toThrow('corrupt')
  expect(readFileSync(file, 'utf8')).toBe('{"jobs": [')

  writeCredentials(signInOf('benjamin'))
  clock.ahead = 60_000
  expect(await act('load')).toMatchObject({ target: 'this-mac' })
  await expect(act('load', { accountId: 'ann' })).rejects.toThrow('Your account changed. Reopen Orb.')
})

test('a model that keeps asking gets three turns, and only harmless notes', async () => {
  const { act, backend, requestsTo } = await inCloud()
  const read_files = ['/nuvro/../x.md', '/team/.env.md', '/team/api_key.md', '/other/a.md', '/nuvro/now.md']
  const text = JSON.stringify({ read_files })
  const asking = events({ type: 'receipt', receipt: { final: text } })
  backend.next('POST /api/nuvro2/turn', asking, asking, asking)
  backend.next('GET /api/business/acme/workspaces/acme-main/file', { content: 'The south bed is dry.' })
  expect(await act('think', { message: 'Go on' })).toEqual({ text })
  expect(requestsTo('/file').map(({ query }) => query.get('path'))).toEqual(['/nuvro/now.md'])
  expect(requestsTo('/turn').map(({ body }) => String(body.message).includes('bed is dry'))).toEqual([
    false,
    true,
    true,
  ])
})
