import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createIntegrationsStatusCache } from '../integrations/connections/statusCache'
import { createLoopState } from '../teamHub/loopState'

test('the status of integrations is saved without the access token that it belongs to', async () => {
  const home = temporaryFolder()
  const { queueFileOperation, queueFileWrite } = createFileQueue()
  const status = createIntegrationsStatusCache({ home, queueFileWrite, now: () => 7 })
  const { integrationsStatusCache: cache, INTEGRATIONS_STATUS_FILE: file } = status
  status.writeIntegrationsStatusCache('https://backend|token', { gmail: false })
  expect(cache).toMatchObject({ status: { gmail: false }, fetchedAt: 7, revision: 1 })
  status.writeIntegrationsStatusCache(cache.key, { gmail: true }, 8)
  await queueFileOperation(file, async () => {})
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    key: expect.stringMatching(/^sha256:[\da-f]{64}$/),
    status: { gmail: true },
    fetchedAt: 8,
  })
  expect(cache.revision).toBe(2)
})

test('a loop that was stopped leaves nothing behind but the reason', async () => {
  const home = temporaryFolder()
  const loop = createLoopState({ home, ...createFileQueue(), now: () => 0 })
  expect(await loop.readTarquenLoopState()).toBeNull()
  await loop.writeTarquenLoopState({
    on: true,
    projectPath: '/p',
    mode: 'infinity',
    minutes: null,
    intervalMinutes: 5,
    execute: true,
    pid: 1,
    startedAt: '2026-01-01T00:00:00.000Z',
  })
  expect(await loop.readTarquenLoopState()).toMatchObject({ on: true, projectPath: '/p' })
  await loop.clearTarquenLoopState({ reason: 'stopped-by-user' })
  expect(JSON.parse(readFileSync(join(home, '.tarquen/loop-state.json'), 'utf8'))).toEqual({
    on: false,
    updatedAt: '1970-01-01T00:00:00.000Z',
    reason: 'stopped-by-user',
  })
})
