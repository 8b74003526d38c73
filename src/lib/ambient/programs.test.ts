import { expect, test, vi } from 'vitest'
import { createLocalClaude } from './programs'

test.each([
  ['{"loggedIn": true}', true, true],
  ['{"loggedIn": false}', true, false],
  ['Logged in as ann', true, true],
  ['Not logged in', true, false],
  ['Logged in as ann', false, false],
])('Claude says %s (ends well: %s)', async (stdout, ok, isReady) => {
  const { localAmbientClaudeReady } = createLocalClaude({
    home: '/nowhere',
    env: {},
    findExecutableOnPathAsync: async () => '/bin/claude',
    runProcessCapture: vi.fn().mockResolvedValue({ ok, stdout, stderr: '' }),
    claudeAccountEnv: () => ({}),
  })
  expect(await localAmbientClaudeReady()).toBe(isReady)
})
