import { expect, test } from 'vitest'
import { refuse } from '../../../../test/fakes/backend/answers'
import { connectedClient } from '../../../../test/fakes/backend/connectedClient'
import { accountOwner } from '../../backend/accountOwner'
import { createCloudTools } from './agentCloudTools'

const acme = { businessId: 'acme', workspaceId: 'acme-main' }
const WAKE = 'POST /api/business/acme/ai-computer/wake'

async function cloud() {
  const { apiJson, backend, url, token } = await connectedClient()
  const states: string[] = []
  let time = 0
  const account = { backendUrl: url, authToken: token, userId: 'ann' }
  const tools = createCloudTools({
    apiJson,
    loadAccount: async () => account,
    logTelemetry: () => {},
    onWake: (_, { state }) => states.push(state),
    sleep: async ms => (time += ms),
    now: () => time,
  })
  const call = async (name: string, args: object, target = acme) => {
    const { text, error } = await tools.call(name, args, target)
    return text ?? error
  }
  const wakes = () => backend.requests.filter(({ route }) => route === WAKE).length
  return { ...tools, account, backend, call, states, wakes }
}

test('a write wakes a sleeping computer, which is then taken to be awake', async () => {
  const { backend, call, states, wakeComputer, wakes } = await cloud()
  backend.computers.ofBusiness().status = 'stopped'
  backend.next(WAKE, { status: 'warming_up' }, refuse(503, 'Busy'))
  expect(await call('cloud_write_file', { path: './src/a', content: 'x'.repeat(70_000) })).toBe(
    'Saved src/a (70000 characters).',
  )
  expect(states).toEqual(['waking', 'waking', 'ready'])
  expect(await wakeComputer(acme)).toEqual({ ok: true })
  expect(wakes()).toBe(3)

  expect(await call('cloud_list_files', {})).toBe('src/')
  expect(await call('cloud_read_file', { path: 'src/a' })).toMatch(
    /^x{60000}\n\[cut: 10000 more characters\]$/,
  )
  expect(await call('cloud_run', { command: 'true' })).toBe('(no output)')
  expect(await call('cloud_run', { command: 'ls; echo; echo no >&2; exit 2', timeout_seconds: 500 })).toBe(
    'src\nstderr:\nno\nexit code 2',
  )
  expect(backend.requests.at(-1)!.body.timeout).toBe(120)
  expect(await call('cloud_read_file', { path: 'b' })).toBe('Not found on the cloud computer.')
})

test('an engine stops working there once another member of the business has signed in', async () => {
  const { account, backend, call } = await cloud()
  const seat = { ...acme, owner: accountOwner(account) }
  expect(await call('cloud_run', { command: 'true' }, seat)).toBe('(no output)')
  account.userId = 'ben'
  const { length } = backend.requests
  expect(await call('cloud_run', { command: 'true' }, seat)).toMatch('no longer signed in')
  expect(backend.requests).toHaveLength(length)
})

test('a wake ends at a refusal, and after five minutes', async () => {
  const { backend, call, states, wakeComputer, wakes } = await cloud()
  backend.computers.ofBusiness().status = 'missing'
  expect(await call('cloud_run', { command: 'ls' })).toBe(
    'The cloud computer is not running yet. Try again in a minute.',
  )
  expect(states).toEqual(['failed'])
  backend.next(WAKE, ...Array(200).fill({ status: 'warming_up' }))
  expect(await wakeComputer(acme)).toEqual({
    ok: false,
    error: 'The cloud computer did not start. Try again.',
  })
  expect(wakes()).toBe(102)
})

test.each([
  ['cloud_read_file', { path: 'a/../../b' }, 'Give a file path inside the project folder.'],
  ['cloud_list_files', { path: '/etc' }, 'Give a folder path inside the project folder.'],
  ['cloud_write_file', { path: 'a' }, 'Give the full file content as text.'],
  ['constructor', {}, 'Unknown cloud tool: constructor'],
])('%s with %j is never sent', async (name, args, error) => {
  const { backend, call } = await cloud()
  expect(await call(name, args)).toBe(error)
  expect(await call('cloud_run', { command: 'ls' }, { ...acme, workspaceId: '..' })).toBe(
    'This chat is not connected to a cloud computer.',
  )
  expect(backend.requests).toEqual([])
})
