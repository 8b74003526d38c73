import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaudeBin } from '../../../../test/fakes/claude/fakeClaude'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'

const readinessWith = (env: NodeJS.ProcessEnv) => enginesAtWork(env).engines.claude.readiness

/** A program that answers every question with the same words. */
function answering(words: string, exitCode = 0): string {
  const program = join(temporaryFolder(), 'claude')
  writeFileSync(program, `#!/bin/sh\ncat <<'END'\n${words}\nEND\nexit ${exitCode}\n`)
  chmodSync(program, 0o755)
  return program
}

test.each([
  ['Logged in as ada@nuvro.example', 0, true, 'Logged in as ada@nuvro.example'],
  ['Not logged in', 0, false, 'Not logged in'],
  ['{"loggedIn": false, "authMethod": "none"}', 1, false, 'Run claude auth login.'],
  ['{"loggedIn": true, "orgName": "Nuvro", "subscriptionType": "max"}', 0, true, 'Nuvro (max)'],
  ['', 1, false, 'Run claude auth login.'],
  ["error: unknown option '--json'", 1, true, 'checked when used'],
])('the sign-in of a program that says "%s"', async (words, exitCode, ok, detail) => {
  const { checkClaudeAuth } = readinessWith({})
  expect(await checkClaudeAuth(answering(words, exitCode))).toMatchObject({ ok, detail })
})

test('every account is checked with its own folder, and the active one speaks for Claude', async () => {
  const { engines, home } = enginesAtWork({ TARQUEN_CLAUDE_BIN: fakeClaudeBin })
  const { accounts, readiness } = engines.claude
  mkdirSync(join(home, '.tarquen'))
  await accounts.change(({ profiles, ...state }) => ({
    ...state,
    profiles: [...profiles, { ...profiles[0]!, id: 'work', label: 'Work' }],
    activeProfileId: 'work',
  }))
  expect(await readiness.checkClaudeStartupReadinessAsync()).toMatchObject({
    ok: true,
    status: 'ok',
    command: fakeClaudeBin,
    detail: 'Work: signed in (Claude account (max)).',
    versionDetail: '2.1.358 (Claude Code)',
    accounts: {
      profiles: [
        { active: false, ok: true },
        { active: true, ok: true },
      ],
    },
  })
})

test('a program that is there but does not run is found out by running it', async () => {
  const { checkClaudeStartupReadiness, checkClaudeStartupReadinessAsync } = readinessWith({
    TARQUEN_CLAUDE_BIN: answering('', 1),
  })
  expect(checkClaudeStartupReadiness()).toMatchObject({ ok: true, status: 'ok', auth: null })
  expect(await checkClaudeStartupReadinessAsync()).toMatchObject({
    ok: false,
    status: 'missing',
    detail: expect.stringMatching(/^Local Claude isn't set up on this Mac yet\./),
  })
})

test.each([
  [{ TARQUEN_CLAUDE_PROXY_URL: 'http://proxy/' }, true],
  [{ TARQUEN_CLAUDE_PROXY_URL: 'http://proxy/', TARQUEN_USE_CLAUDE_PROXY: 'Off' }, false],
  [{ TARQUEN_CLAUDE_PROXY_URL: 'http://proxy/', TARQUEN_INTERNAL: '1' }, false],
])('the way to the model with %o', async (env, isProxy) => {
  const { environment } = enginesAtWork({ ...env, ANTHROPIC_API_KEY: 'own key' }).engines.claude
  const { ANTHROPIC_API_KEY, ANTHROPIC_BASE_URL } = await environment.claudeProcessEnv()
  expect([ANTHROPIC_API_KEY, ANTHROPIC_BASE_URL]).toEqual(
    isProxy ? [undefined, 'http://proxy'] : ['own key', undefined],
  )
  const signedIn = enginesAtWork({ ...env, TARQUEN_AUTH_TOKEN: 'token' }).engines.claude.environment
  expect((await signedIn.claudeProcessEnv()).ANTHROPIC_AUTH_TOKEN).toBe(isProxy ? 'token' : undefined)
})
