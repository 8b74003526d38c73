import { readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { markAsRelease, startUpdateFeed } from '../../fakes/updateFeed'
import { startApplication } from '../../support/application'
import { installCopy, testedApp } from '../../support/launch'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('an installed copy finds an update, is replaced by it and comes back', async () => {
  const [home, programs, feed] = [temporaryFolder(), temporaryFolder(), await startUpdateFeed()]
  const appPath = join(programs, 'Nuvro')
  symlinkSync(join(testedApp, 'node_modules'), join(programs, 'node_modules'))
  installCopy(appPath)
  await feed.publish(markAsRelease(appPath, '1.1.0'), '1.1.0')
  markAsRelease(appPath, '1.0.0')

  const app = await startApplication({
    home,
    appPath,
    env: {
      NODE_ENV: 'test',
      TARQUEN_UPDATE_SMOKE: '1',
      TARQUEN_UPDATE_SMOKE_USER_DATA: join(home, 'tmp/user-data'),
      TARQUEN_UPDATE_FEED_URL: feed.url,
    },
  })
  await app.page.getByRole('textbox', { name: 'Your answer' }).waitFor()
  await app.inPage(tarquen => tarquen.checkForUpdates())
  await app.page.getByText('Nuvro 1.1.0 is downloaded. Restart to install.').waitFor()
  await takeScreenshots(app.page, 'update-ready')
  await app.page.getByRole('button', { name: 'Restart to update' }).click()
  expect(await app.exited).toBe(0)

  const starts = () => app.telemetry('boot_complete').map(({ version }) => version)
  await expect.poll(starts, { timeout: 60_000 }).toEqual(['1.0.0', '1.1.0'])
  const { pid } = JSON.parse(readFileSync(join(home, '.tarquen/boot-in-progress.json'), 'utf8'))
  process.kill(pid)
  await expect.poll(() => isPidAlive(pid)).toBe(false)

  const states = app.telemetry('updater_state').filter(line => line.currentVersion === '1.0.0')
  expect(states.map(({ status }) => status).join()).toBe(
    'idle,checking,available,downloading,downloaded,installing',
  )
  expect(app.telemetry('update_quit_handed_over')).toHaveLength(1)
  expect(readdirSync(programs).sort()).toEqual(['Nuvro', 'node_modules'])
})
