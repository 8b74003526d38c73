import { mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { brokenClaude, fakeClaude } from '../../../test/fakes/claude/fakeClaude'
import { fakeCodex } from '../../../test/fakes/codex/fakeCodex'
import { enginesAtWork } from '../../../test/support/enginesAtWork'
import { isPidAlive } from '../../lib/base/process/processIdentity'
import { createEngineSignIns } from '../../lib/engines/accounts/engineSignIns'
import { createManagedProfiles } from '../../lib/engines/accounts/managedProfiles'
import { CLAUDE_ACCOUNTS } from '../../lib/engines/engineAccounts'
import { signInsFeature } from './signIns'

const PATIENTLY = { timeout: 15_000 }

function signInsAtWork(env: NodeJS.ProcessEnv = {}) {
  const [claude, codex] = [fakeClaude(), fakeCodex()]
  const work = enginesAtWork({ ...claude.env, ...codex.env, ...env })
  const { bridge, engines, home, runningWork, acp } = work
  const signIns = createEngineSignIns({
    engines,
    runningWork,
    stopHelpersOf: acp.stopHelpersOf,
    defaultSpawnCwdAsync: async () => home,
  })
  const broadcastModelCatalogChanged = vi.fn()
  signInsFeature({ bridge, home, signIns, engines, broadcastModelCatalogChanged })
  return { ...work, broadcastModelCatalogChanged, claude, codex }
}

test('a second Codex account is made, signed in and used', async () => {
  const { tarquen, chat, codex, home, broadcastModelCatalogChanged } = signInsAtWork()
  mkdirSync(join(home, '.codex'))
  for (const name of ['config.toml', 'auth.json']) writeFileSync(join(home, '.codex', name), '')
  await chat({ message: 'hello' }, 'startCodexChat').over()
  const { pid } = codex.messages()[0]!

  const started = await tarquen.startCodexLogin({ label: 'Work Laptop!!' })
  const codexHome = join(home, '.tarquen/codex-accounts/homes/work-laptop')
  expect(started).toMatchObject({ profileId: 'work-laptop', mode: 'device', codexHome })
  const status = () => tarquen.getCodexLoginStatus({ loginId: started.loginId! })
  await expect.poll(status, PATIENTLY).toMatchObject({ ok: true, pending: false, status: 0, error: null })
  expect(codex.asked('login')).toEqual({ args: ['login', '--device-auth'], codexHome })
  expect(readdirSync(codexHome).sort()).toEqual(['config.toml', 'signed-in'])
  expect(statSync(join(codexHome, 'config.toml')).mode & 0o777).toBe(0o600)
  expect(await tarquen.switchCodexAccount({ profileId: '' })).toEqual({
    ok: false,
    error: 'Unknown Codex account: (empty)',
  })
  expect(isPidAlive(pid), 'the active account is not disturbed').toBe(true)

  const switched = await tarquen.switchCodexAccount({ profileId: 'Work-Laptop' })
  expect(switched).toMatchObject({ ok: true, codex: { activeProfileId: 'work-laptop', auth: true } })
  expect(broadcastModelCatalogChanged).toHaveBeenCalledOnce()
  await expect.poll(() => isPidAlive(pid), PATIENTLY).toBe(false)
  await chat({ message: 'hello' }, 'startCodexChat').over()
  expect(codex.asked('start')).toMatchObject({ codexHome })
})

test('a sign-in shows its link while it waits for the person, and a quit ends it', async () => {
  const { tarquen, claude, runningWork } = signInsAtWork({ FAKE_SIGN_IN: 'is away' })
  const { loginId = '' } = await tarquen.startClaudeLogin({
    profileId: 'gone',
    mode: 'console',
    email: 'a'.repeat(300),
  })
  const status = () => tarquen.getClaudeLoginStatus({ loginId })
  await expect.poll(status, PATIENTLY).toMatchObject({
    ok: false,
    pending: true,
    profileId: 'default',
    output: expect.stringContaining('https://'),
  })
  expect(claude.calls()[0]!.args).toEqual(['auth', 'login', '--console', '--email', 'a'.repeat(200)])
  runningWork.endAll()
  await expect.poll(status, PATIENTLY).toMatchObject({ ok: false, done: true })
  expect((await tarquen.getClaudeLoginStatus({ loginId: 'x' })).error).toBe('Unknown Claude login run.')
})

test.each([
  ['is declined', () => ({ FAKE_SIGN_IN: 'declines' }), /^Access denied$/],
  ["can't be started", () => ({ TARQUEN_CLAUDE_BIN: brokenClaude() }), /ENOENT/],
])('a sign-in that %s says so', async (_, env, error) => {
  const { tarquen } = signInsAtWork(env())
  const { loginId = '' } = await tarquen.startClaudeLogin({})
  await expect
    .poll(() => tarquen.getClaudeLoginStatus({ loginId }), PATIENTLY)
    .toMatchObject({ ok: false, pending: false, error: expect.stringMatching(error) })
})

test("a profile that can't be saved is told as a failure, and no program is started for it", async () => {
  const { tarquen, claude, home } = signInsAtWork()
  writeFileSync(join(home, '.tarquen'), '')
  expect(await tarquen.startClaudeLogin({ label: 'Work' })).toMatchObject({ ok: false, pending: false })
  expect(await tarquen.switchClaudeAccount({ profileId: 'default' })).toMatchObject({ ok: false })
  expect(claude.calls()).toEqual([])
})

test.each([
  ['Default', ['claude-account', 'default-2', 'default-3']],
  ['!!!', ['claude-account', 'claude-account-2', 'claude-account-3']],
  ['x'.repeat(100), ['x'.repeat(48), `${'x'.repeat(46)}-2`, `${'x'.repeat(46)}-3`]],
])('three profiles called %s, made at once, get ids of their own', async (label, ids) => {
  const { accounts } = enginesAtWork().engines.claude
  const { ensure } = createManagedProfiles(CLAUDE_ACCOUNTS, accounts)
  await Promise.all(ids.map(() => ensure({ label })))
  expect((await accounts.load()).profiles.map(({ id }) => id)).toEqual(['default', ...ids])
})
