import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createLocalEnv } from './localEnv'

test('a setting comes from the environment, else from the files, which are read again after five seconds', async () => {
  const appFolder = temporaryFolder()
  const write = (name: string, text: string) => writeFileSync(join(appFolder, name), text)
  let time = 0
  const { localEnvValue, localEnvValueAsync } = createLocalEnv({
    appFolder,
    env: { SET: 'outside', EMPTY: '' },
    now: () => time,
  })
  write('.env', 'SET=file\nEMPTY=file\nKEY=shared')
  write('.env.local', 'KEY="own"')
  expect(localEnvValue('KEY'), "the first caller doesn't wait").toBe('')
  await vi.waitFor(() => expect(localEnvValue('KEY')).toBe('own'))
  expect([localEnvValue('SET'), localEnvValue('EMPTY'), localEnvValue('NONE')]).toEqual([
    'outside',
    'file',
    '',
  ])
  write('.env.local', 'KEY=new')
  expect(await localEnvValueAsync('KEY')).toBe('own')
  time = 5000
  expect(await localEnvValueAsync('KEY')).toBe('new')
})
