import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { markAsRelease, startUpdateFeed } from '../../../../test/fakes/updateFeed'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { messageOf } from '../../base/errors'
import type { ProcessCapture } from '../../base/process/runProcessCapture'
import { swapInUpdate, unpackUpdate } from './installer'
import { stagingFor } from './staging'
import { createUpdateClient } from './updateClient'

function release(folder: string, version: string) {
  writeFileSync(join(markAsRelease(folder, version), 'dist/main.js'), `console.log('${version}')`)
  return folder
}

async function installed() {
  const programs = temporaryFolder()
  const appPath = release(join(programs, 'Nuvro'), '1.9.0')
  const feed = await startUpdateFeed()
  const listener = {
    checking: vi.fn(),
    upToDate: vi.fn(),
    available: vi.fn(),
    progress: vi.fn(),
    downloaded: vi.fn(),
    failed: vi.fn(),
  }
  const client = createUpdateClient({
    appPath,
    currentVersion: '1.9.0',
    feedUrl: feed.url,
    scripts: {
      scriptCommand: vi.fn(),
      captureScript: (_name, [folder, version]) =>
        unpackUpdate(folder!, version!).then(
          () => ({ ok: true }) as ProcessCapture,
          error => ({ ok: false, stderr: messageOf(error) }) as ProcessCapture,
        ),
    },
    launch: { args: [], env: {}, cwd: programs },
    installerLog: '',
    listener,
  })
  const version = () => JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8')).version
  return { programs, appPath, feed, listener, client, version }
}

const patiently = { timeout: 15_000 }

test('a newer release is downloaded once, and takes the place only at the swap', async () => {
  const { appPath, feed, listener, client, version } = await installed()
  await feed.publish(release(temporaryFolder(), '1.10.0'), '1.10.0')
  await client.check()
  await client.check()
  await expect.poll(client.isInstallerReady, patiently).toBe(true)
  expect(listener.downloaded.mock.calls).toEqual([['1.10.0']])
  expect(listener.progress.mock.lastCall).toMatchObject([{ percent: 100 }])
  expect(version()).toBe('1.9.0')
  await swapInUpdate(appPath)
  expect(version()).toBe('1.10.0')
})

test('an unpacked update that has vanished leaves the application where it is', async () => {
  const { appPath, client, version } = await installed()
  mkdirSync(stagingFor(appPath).folder)
  expect(client.confirmInstallable).toThrow()
  await expect(swapInUpdate(appPath)).rejects.toThrow()
  expect(version()).toBe('1.9.0')
})

test.each(['1.9.0', '1.8.7', '1.9.0-beta.1'])('%s is no update for 1.9.0', async offered => {
  const { feed, listener, client } = await installed()
  await feed.publish(release(temporaryFolder(), offered), offered)
  await client.check()
  expect(listener.upToDate).toHaveBeenCalled()
})

test('a feed that is missing or names a file elsewhere fails the check', async () => {
  const { feed, client } = await installed()
  await expect(client.check()).rejects.toThrow('status 404')
  await feed.publish(release(temporaryFolder(), '2.0.0'), '2.0.0', { file: '../other.tgz' })
  await expect(client.check()).rejects.toThrow('could not be read')
})

test.each([
  ['another digest', { sha256: '0'.repeat(64) }, ['.'], 'is damaged'],
  ['more bytes than promised', { size: 10 }, ['.'], 'is damaged'],
  ['another version than promised', { version: '3.0.0' }, ['.'], 'does not start as version 3.0.0'],
  ['an entry outside its folder', {}, ['../planted', '.'], 'could not be prepared'],
])('a download with %s leaves nothing, and a sound one is taken later', async (_, claims, entries, why) => {
  const { programs, feed, listener, client } = await installed()
  const offered = release(join(temporaryFolder(), 'release'), '2.0.0')
  writeFileSync(join(offered, '../planted'), '')
  await feed.publish(offered, '2.0.0', claims, entries)
  await client.check()
  await expect.poll(() => messageOf(listener.failed.mock.lastCall?.[0]), patiently).toContain(why)
  expect(client.isInstallerReady()).toBe(false)
  expect(readdirSync(programs)).toEqual(['Nuvro'])

  await feed.publish(offered, '2.0.0')
  await client.check()
  await expect.poll(client.isInstallerReady, patiently).toBe(true)
})
