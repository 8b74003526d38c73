import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { json, refuse } from '../../../test/fakes/backend/answers'
import { personOf, signInOf } from '../../../test/fakes/backend/tokens'
import { accountAtWork } from '../../../test/support/account'
import { noAccountNeighbours } from '../../../test/support/neighbours'
import type { AccountNeighbours } from '../../lib/account/neighbours'

const neighboursWith = (changes: Partial<AccountNeighbours>): AccountNeighbours => ({
  ...noAccountNeighbours,
  ...changes,
})

test('a window knows the person by a mark that follows them, not their token', async () => {
  const closed: number[] = []
  const { tarquen, account } = await accountAtWork({
    neighbours: neighboursWith({
      browser: { ...noAccountNeighbours.browser, closeAccountPindrellTabs: () => closed.push(closed.length) },
    }),
  })
  const markOf = async (signIn: object) => {
    await account.saveNuvroCreds(signIn)
    return (await tarquen.getConfig()).accountSession
  }
  const ann = await markOf(signInOf('ann'))
  expect(ann).toMatch(/^[\da-f-]{36}$/)
  expect(await markOf(signInOf('ann'))).toBe(ann)
  expect(closed).toHaveLength(0)
  expect(await markOf(signInOf('ben'))).not.toBe(ann)
  expect(closed).toHaveLength(1)
})

test('old chats open only for the person who was asked about', async () => {
  const work = await accountAtWork({
    neighbours: neighboursWith({
      threads: {
        async canUseLegacyChats({ userId }) {
          if (userId === 'ben') await work.tarquen.logoutNuvro()
          return true
        },
      },
    }),
  })
  await work.account.saveNuvroCreds(signInOf('ann'))
  expect(await work.tarquen.getConfig()).toMatchObject({ legacyChatsAllowed: true })
  await work.account.saveNuvroCreds(signInOf('ben'))
  expect(await work.tarquen.getConfig()).toMatchObject({ userId: 'ben', legacyChatsAllowed: false })
})

test.each([
  ['nothing is set', {}, { mode: 'local', internalBuild: false, debug: { showInternalReceipts: false } }],
  [
    'everything is set',
    {
      TARQUEN_MODE: 'remote',
      TARQUEN_INTERNAL: '1',
      TARQUEN_AGENT_ID: 'a1',
      TARQUEN_SHOW_INTERNAL_RECEIPTS: 'Yes',
    },
    { mode: 'remote', internalBuild: true, agentId: 'a1', debug: { showInternalReceipts: true } },
  ],
  ['words differ in case', { TARQUEN_MODE: 'Internal' }, { mode: 'local', internalBuild: true }],
])('the configuration when %s', async (_, env, expected) => {
  const { tarquen, home } = await accountAtWork({ env: { ...env, TARQUEN_CWD: '/no/such/folder' } })
  expect(await tarquen.getConfig()).toMatchObject({
    ...expected,
    signedIn: false,
    cwd: join(home, '.tarquen/workspaces/_scratch'),
  })
})

test('requests that need the person get no backend but the configured one', async () => {
  const { account, backend } = await accountAtWork()
  await expect(account.mainAccountForRequest()).rejects.toThrow('Sign in to Nuvro to continue.')
  await account.saveNuvroCreds(signInOf('ann'))
  expect(await account.mainAccountForRequest(backend.url)).toMatchObject({ userId: 'ann' })
  for (const other of ['', 'http://127.0.0.1:1']) {
    await expect(account.mainAccountForRequest(other)).rejects.toThrow('Backend override is not allowed.')
  }
})

test('the default agent is the active one, and never the one of the person before', async () => {
  const { account, backend, requestsTo } = await accountAtWork()
  const agents = (...my_agents: object[]) => backend.next('GET /api/agent/my-agents', { my_agents })
  const [ann, ben] = [signInOf('ann').token, signInOf('ben').token]
  agents()
  agents({ id: 'a1', status: 'off' }, { id: 'a2', status: 'active' })
  agents({ id: 'b1', status: 'off' })
  expect(await account.getDefaultAgentId(backend.url, ann)).toBe('')
  expect(await account.getDefaultAgentId(backend.url, ann)).toBe('a2')
  expect(await account.getDefaultAgentId(backend.url, ann)).toBe('a2')
  expect(await account.getDefaultAgentId(backend.url, ben)).toBe('b1')
  expect(requestsTo('my-agents')).toHaveLength(3)
})

test('windows that ask together who the person is cause one read', async () => {
  const { tarquen, account, requestsTo } = await accountAtWork({ env: { NUVRO_USERNAME: '  ' } })
  expect(await tarquen.getCurrentOperator()).toMatchObject({ ok: false, error: 'Sign in to Nuvro.' })
  await account.saveNuvroCreds(signInOf('ann'))
  const [operator] = await Promise.all([tarquen.getCurrentOperator(), tarquen.getCurrentOperator()])
  expect(operator).toEqual({
    ok: true,
    source: 'nuvro_backend',
    userId: 'ann',
    memberId: 'user:ann',
    email: 'ann@nuvro.example',
    username: 'ann',
    displayName: 'Ann',
    accountName: 'Ann',
    role: 'member',
    credits: 120,
    isPublic: false,
    onboardingCompleted: true,
    updatedAt: '2025-01-31T09:00:00Z',
    projectScore: expect.anything(),
    careerXp: null,
    error: '',
  })
  await tarquen.getCurrentOperator()
  expect(requestsTo('/api/profile/me')).toHaveLength(1)
})

test('who signs in while the person before is looked up does not become them', async () => {
  const { tarquen, account, backend } = await accountAtWork()
  await account.saveNuvroCreds(signInOf('ann'))
  const next = new Promise(resolve => {
    backend.next('GET /api/profile/me', async response => {
      await account.saveNuvroCreds(signInOf('ben'))
      resolve(tarquen.getCurrentOperator())
      setTimeout(() => json(personOf('ann'))(response), 50)
    })
  })
  expect(await tarquen.getCurrentOperator()).toMatchObject({ userId: 'ann' })
  expect(await next).toMatchObject({ userId: 'ben' })
})

test('a profile that cannot be read leaves what is known here, and a broken score is told as broken', async () => {
  const { tarquen, account, backend } = await accountAtWork({ env: { NUVRO_USERNAME: 'annie' } })
  await account.saveNuvroCreds(signInOf('ann'))
  backend.next('GET /api/profile/me', refuse(503, 'Later'), refuse(503, 'Later'))
  backend.next('GET /api/identity/me', refuse(500, 'Broken'))
  expect(await tarquen.getCurrentOperator()).toMatchObject({
    ok: false,
    username: 'annie',
    displayName: 'ann@nuvro.example',
    credits: null,
    error: 'Later / Broken',
    projectScore: { label: 'Score unavailable', error: 'No journal.' },
  })
  expect(await tarquen.getCurrentOperator()).toMatchObject({ ok: true, displayName: 'Ann', error: '' })
})

test('readiness while nobody is signed in asks the backend nothing', async () => {
  const { tarquen, backend } = await accountAtWork()
  expect(await tarquen.getNuvroReadiness()).toMatchObject({
    ok: false,
    credits: { known: false },
    cloud: { ready: false, reason: 'needs Nuvro login' },
    computers: [],
  })
  expect(backend.requests).toEqual([])
})

test('readiness shows the credits, the computers and what failed', async () => {
  const acme = {
    id: 'business:acme',
    name: 'Acme',
    type: 'business' as const,
    ready: true,
    status: 'running',
    agentId: 'agent-acme',
  }
  const { tarquen, account, backend, clock, home } = await accountAtWork({
    neighbours: neighboursWith({
      projects: { ...noAccountNeighbours.projects, fetchBusinessComputers: async () => [acme] },
    }),
  })
  await account.saveNuvroCreds(signInOf('ann'))
  expect(await tarquen.getNuvroReadiness()).toMatchObject({
    ok: true,
    credits: { balance: 120, known: true, lifetimeSpent: 30, balanceUsd: 1.2 },
    cloud: { ready: true, reason: 'ready', agentId: 'agent-1', status: 'running', endpoint: null },
    computers: [{ id: 'agent-1', type: 'personal', ready: true }, acme],
    error: null,
  })

  clock.ahead = 10_000
  backend.next('GET /api/credits/balance', refuse(503, 'No credits now'))
  backend.next('GET /api/ai-computer/user/status', refuse(503, 'No computer now'))
  expect(await tarquen.getNuvroReadiness()).toMatchObject({
    ok: false,
    credits: { balance: 0, known: false },
    cloud: { ready: true, reason: 'ready', agentId: 'agent-acme', status: 'running' },
    error: 'No credits now | No computer now',
  })

  clock.ahead = 20_000
  mkdirSync(join(home, 'nuvro'))
  writeFileSync(join(home, 'nuvro/.config'), '# agent\nagent_id=old\nAGENT_ID = "agent-p"\n')
  backend.next('GET /api/credits/balance', { balance: '12.5' })
  backend.next('GET /api/ai-computer/user/status', { enabled: false })
  expect(await tarquen.getNuvroReadiness(home)).toMatchObject({
    credits: { balance: 12.5, known: true },
    cloud: { agentId: 'agent-p' },
    computers: [{ id: 'agent-p', ready: false, status: 'not provisioned' }, acme],
  })
})
