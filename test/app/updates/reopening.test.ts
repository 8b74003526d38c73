import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { stagingFor } from '../../../src/lib/updates/client/staging'
import { readHandoff, writeHandoff } from '../../../src/lib/updates/handoff/note'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { launchForTest, startApplication } from '../../support/application'
import { installCopy, testedApp } from '../../support/launch'
import { temporaryFolder } from '../../support/temporaryFolder'

test('on a Mac the old version leaves while the installer works, until the person insists', async () => {
  const [home, appPath, mac] = [temporaryFolder(), join(temporaryFolder(), 'Nuvro'), fakeMac()]
  installCopy(appPath)
  symlinkSync(join(testedApp, 'node_modules'), join(appPath, 'node_modules'))
  writeFileSync(join(appPath, 'package.json'), JSON.stringify({ version: '1.0.0', type: 'module' }))
  mkdirSync(stagingFor(appPath).folder)
  writeFileSync(stagingFor(appPath).installerPid, String(process.pid))
  const userData = join(
    home,
    process.platform === 'darwin' ? 'Library/Application Support' : '.config',
    'Nuvro',
  )
  writeHandoff(userData, {
    ts: Date.now(),
    fromVersion: '1.0.0',
    toVersion: '1.1.0',
    noticePid: null,
    reopens: 1,
  })

  expect(await launchForTest({ home, appPath, env: mac.env }).exited).toBe(0)
  expect(existsSync(join(home, '.tarquen'))).toBe(false)
  await expect.poll(() => mac.calls('osascript')[0]?.args).toContain('Updating Nuvro')

  const app = await startApplication({ home, appPath, env: mac.env })
  // Nor does this folder name a channel, like any checkout.
  expect(await app.inPage(tarquen => tarquen.checkForUpdates())).toMatchObject({ status: 'unsupported' })
  expect(readHandoff(userData)).toBeNull()
  await expect.poll(() => app.telemetry('update_relaunched')).toMatchObject([{ ok: false, reopens: 2 }])
})
