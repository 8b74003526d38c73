import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { applySmokeOfflineGuard } from './offlineGuard'

const on = { TARQUEN_STOP_CONTROL_SMOKE: '1' }

test('engines that the run has not set end at once, and the backend is a closed port', () => {
  const env: NodeJS.ProcessEnv = { ...on, TARQUEN_CLAUDE_BIN: '/own/claude', TARQUEN_CODEX_BIN: '' }
  const { filled } = applySmokeOfflineGuard(env, { stubDir: temporaryFolder() })
  expect(filled).toHaveLength(7)
  expect(env).toMatchObject({ TARQUEN_CLAUDE_BIN: '/own/claude', TARQUEN_BACKEND_URL: 'http://127.0.0.1:9' })
  expect(spawnSync(env.TARQUEN_CODEX_BIN!, { encoding: 'utf8' })).toMatchObject({
    status: 1,
    stderr: 'smoke offline guard: real engines are off in smoke runs\n',
  })
})

test('real engines stay closed when the stub can’t be written', () => {
  const [env, stubDir] = [{ ...on }, join(temporaryFolder(), 'a file')]
  writeFileSync(stubDir, '')
  applySmokeOfflineGuard(env, { stubDir })
  expect(env).toMatchObject({ TARQUEN_CLAUDE_BIN: join(stubDir, 'offline-engine') })
})

test.each([
  { ...on, TARQUEN_SMOKE_ALLOW_REAL_ENGINES: '1' },
  { TARQUEN_STOP_CONTROL_SMOKE: 'true' },
  { TARQUEN_STOP_CONTROL_SMOKE_TIMEOUT_MS: '1' },
])('%o is left alone', given => {
  const env = { ...given }
  expect(applySmokeOfflineGuard(env).applied).toBe(false)
  expect(env).toEqual(given)
})
