import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeCodex } from '../../../../test/fakes/codex/fakeCodex'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'

/** A Codex that does what a shell script says. */
function scripted(script: string): string {
  const program = join(temporaryFolder(), 'codex')
  writeFileSync(program, `#!/bin/sh\n${script}\n`)
  chmodSync(program, 0o755)
  return program
}

test.each([
  ['Logged in using ChatGPT', true],
  ['API key configured - sk-test-***defgh', true],
  ['Not logged in', false],
  ['You are not logged in.', false],
  ['', false],
])('the sign-in of a Codex that says "%s"', async (words, ok) => {
  const { accounts, readiness } = enginesAtWork().engines.codex
  expect(
    await readiness.codexLoginStatus(scripted(`echo '${words}'`), accounts.defaultProfile()),
  ).toMatchObject({ ok })
})

test('the window hears whether Codex can take turns, by a server that opens a thread', async () => {
  const codex = fakeCodex()
  const { tarquen } = enginesAtWork(codex.env)
  expect(await tarquen.listCodexAccounts()).toMatchObject({
    ok: true,
    codex: {
      ok: true,
      status: 'ok',
      detail: 'Default Codex: app-server ready (Logged in using ChatGPT).',
      appServerDetail: 'nuvro-desktop/0.177.3 (stand-in)',
      accounts: { profiles: [{ id: 'default', active: true }] },
    },
  })
  expect(codex.methods()).toEqual(['start', 'initialize', 'thread/start'])
})

test('a quick look starts no server', async () => {
  const { tarquen } = enginesAtWork({
    TARQUEN_CODEX_BIN: scripted('test "$2" = --listen && exit 1; echo logged in'),
  })
  expect(await tarquen.listCodexAccounts({ quick: true })).toMatchObject({
    codex: { ok: true, appServer: true, appServerDetail: 'app-server check runs when active' },
  })
})

test.each([
  ['is not there', 'exit 127', { auth: false, detail: expect.stringContaining("isn't set up") }],
  [
    'is too old',
    'test "$1" = app-server && echo "unknown command" && exit 2; exit 0',
    {
      auth: false,
      detail: expect.stringMatching(/does not expose app-server.*\n\nCodex said: unknown command$/),
    },
  ],
  [
    'has a server that ends',
    'test "$2" = --listen && exit 1; echo logged in',
    { auth: true, appServer: false, appServerDetail: 'codex app-server exited 1' },
  ],
  [
    'has a server that refuses',
    `test "$2" = --listen && read line && echo banner && echo '{"id":1,"error":{"message":"no config"}}' && read line; echo logged in`,
    { auth: true, appServerDetail: 'no config' },
  ],
])('Codex %s', async (_, script, found) => {
  const { checkCodexStartupReadinessAsync } = enginesAtWork().engines.codex.readiness
  const readiness = await checkCodexStartupReadinessAsync(scripted(script))
  expect(readiness).toMatchObject({ ok: false, status: 'missing', ...found })
})
