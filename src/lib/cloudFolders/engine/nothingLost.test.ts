import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { cut } from '../../../../test/fakes/backend/answers'
import { startFakeBackend } from '../../../../test/fakes/backend/server'
import { signInOf } from '../../../../test/fakes/backend/tokens'
import { binding, localNeeds, personalApi } from '../../../../test/support/cloudFolders/localNeeds'
import {
  buildSyncingProcess,
  createEditors,
  syncUntilKilled,
} from '../../../../test/support/cloudFolders/nothingLost'
import { readTree, writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createCloudFolder } from './cloudFolder'

const rounds = Number(process.env.ROUNDS ?? 6)

test('whatever is edited, cut or killed, nothing is lost', {
  timeout: rounds * 120_000,
}, async () => {
  let cutShare = 0.03
  const backend = await startFakeBackend({
    onRequest: ({ route }) => void (Math.random() < cutShare && backend.next(route, cut())),
  })
  onTestFinished(backend.close)
  const { token } = signInOf('ann')
  const home = temporaryFolder()
  const root = join(home, 'garden')
  const twin = join(backend.computers.ofPerson().folder, 'projects/garden')
  for (const folder of [root, twin]) writeTree(folder, {})
  const { wanted, edit } = createEditors([root, twin], temporaryFolder())

  await buildSyncingProcess()
  for (let round = 0; round < rounds; round++) {
    edit(8)
    await syncUntilKilled(home, [root, backend.url, token], () => edit(2))
  }

  cutShare = 0
  const { sync } = createCloudFolder({ local: localNeeds(home), api: personalApi(backend.url, token) })
  // The helper of the last killed sync may still be running.
  await expect
    .poll(() => sync({ root, binding, allowManyDeletes: true }), { timeout: 50_000 })
    .toMatchObject({ ok: true })
  expect(readTree(twin)).toEqual(readTree(root))
  const inSight = new Set(Object.values(readTree(root)))
  expect(wanted.size).toBeGreaterThan(0)
  expect([...wanted].filter(content => !inSight.has(content))).toEqual([])
})
