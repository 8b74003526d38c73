import { existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createDataFolder, makeDataFolder } from './dataFolder'

test('a program starts where its caller says, else where the setting says, else in the data folder', async () => {
  const home = temporaryFolder()
  const env: NodeJS.ProcessEnv = { TARQUEN_CWD: '/set' }
  const layProjectSkeleton = (folder: string) => writeFileSync(join(folder, 'skeleton'), '')
  const { defaultSpawnCwdAsync } = createDataFolder({ home, env, layProjectSkeleton })

  expect(await defaultSpawnCwdAsync('/given')).toBe('/given')
  expect(await defaultSpawnCwdAsync('')).toBe('/set')
  expect(existsSync(join(home, '.tarquen'))).toBe(false)

  delete env.TARQUEN_CWD
  expect(await defaultSpawnCwdAsync()).toBe(join(home, '.tarquen'))
  expect(existsSync(join(home, '.tarquen/skeleton'))).toBe(true)
})

test('the data are the person’s alone, also in a folder that everybody could read so far', () => {
  const folder = join(temporaryFolder(), '.tarquen')
  mkdirSync(folder, { mode: 0o755 })
  makeDataFolder(folder)
  expect(statSync(folder).mode & 0o777).toBe(0o700)
})
