import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeClaude } from '../../../test/fakes/claude/fakeClaude'
import { fakeCodex } from '../../../test/fakes/codex/fakeCodex'
import { enginesAtWork } from '../../../test/support/enginesAtWork'
import { temporaryFolder } from '../../../test/support/temporaryFolder'

test('a window that opens starts no engine; who asks for certainty has them run', async () => {
  const [claude, codex] = [fakeClaude(), fakeCodex()]
  const { tarquen, engines } = enginesAtWork({ ...claude.env, ...codex.env, FAKE_CLAUDE_SIGNED_OUT: '1' })
  const found = engines.checkCliReadiness()
  expect(found).toMatchObject({
    claude: { ok: true, status: 'ok', auth: null },
    codex: { ok: true, status: 'ok', auth: null, verified: false },
    cursor: { ok: false, sdkRuntime: 'signed_out' },
    devin: { ok: false, status: 'unknown' },
  })
  expect(await engines.checkCliReadinessAsync({ token: 't' }), 'still fresh').toEqual({
    ...found,
    cursor: expect.objectContaining({ ok: true }),
  })

  const { cli } = await tarquen.refreshLocalCli()
  expect(cli).toMatchObject({ claude: { ok: false, auth: false }, codex: { ok: true, auth: true } })
  expect(engines.checkCliReadiness()).toEqual(cli)
})

test('an engine that takes too long to answer is not taken for missing', async () => {
  const engine = join(temporaryFolder(), 'engine')
  writeFileSync(engine, '#!/bin/sh\necho "Starting…"\nexec sleep 600', { mode: 0o755 })
  const { engines } = enginesAtWork({ TARQUEN_CLAUDE_BIN: engine, TARQUEN_CODEX_BIN: engine })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const clock = setInterval(() => vi.advanceTimersByTime(1000), 20)
  onTestFinished(() => {
    clearInterval(clock)
    vi.useRealTimers()
  })
  const found = { ok: true, status: 'ok', command: engine, auth: null }
  expect(await engines.checkCliReadinessAsync()).toMatchObject({ claude: found, codex: found })
})

test('programs that only the PATH knows are found, also by a window that opens', async () => {
  const folder = temporaryFolder()
  for (const name of ['grok', 'agy']) writeFileSync(join(folder, name), '', { mode: 0o755 })
  const { engines } = enginesAtWork({ PATH: `${folder}:${process.env.PATH}` })
  const found = {
    grok: { ok: true, command: join(folder, 'grok') },
    antigravity: { ok: true, command: join(folder, 'agy') },
  }
  expect(engines.checkCliReadiness()).toMatchObject(found)
  engines.clearCliReadinessCache()
  expect(await engines.checkCliReadinessAsync()).toMatchObject(found)
})

test('what a list of accounts finds out holds for the windows that open next', async () => {
  const { tarquen, engines } = enginesAtWork({
    ...fakeClaude().env,
    ...fakeCodex().env,
    FAKE_CLAUDE_SIGNED_OUT: '1',
  })
  const glance = engines.checkCliReadiness()
  const { claude } = await tarquen.listClaudeAccounts()
  const { codex } = await tarquen.listCodexAccounts({ quick: true })
  expect([claude?.auth, codex?.auth]).toEqual([false, true])
  expect(engines.checkCliReadiness()).toEqual({ ...glance, claude, codex })
  expect(engines.updateCliReadinessCache(glance).claude, 'a mere glance does not undo it').toEqual(claude)
})

test('a check that began before an account was changed is not kept', async () => {
  const { engines } = enginesAtWork({ ...fakeClaude().env, ...fakeCodex().env })
  const checks = [engines.checkCliReadinessAsync({}, { quick: true }), engines.checkClaudeAccounts()]
  engines.clearCliReadinessCache()
  await Promise.all(checks)
  expect(engines.checkCliReadiness()).toMatchObject({ claude: { auth: null }, codex: { auth: null } })
})
