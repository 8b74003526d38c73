import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createCredentialsFile } from './credentialsFile'
import { createCredentialsStore } from './credentialsStore'

vi.mock('node:fs/promises', async original => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, rm: vi.fn(fs.rm) }
})

const answer = { access_token: 'first', refresh_token: 'r1', user_id: 'ann', email: 'ann@nuvro.example' }

function savedSignIns() {
  const home = temporaryFolder()
  const path = join(home, '.nuvro/credentials.json')
  const clock = { now: 0 }
  const changes: string[] = []
  const file = createCredentialsFile({ home, ...createFileQueue() })
  const store = createCredentialsStore({
    file,
    beginAccountChange: () => {
      changes.push('begun')
      return () => changes.push('ended')
    },
    now: () => clock.now,
  })
  const tokenNow = async () => (await store.loadNuvroCredsAsync()).token
  return { ...store, path, clock, file, changes, tokenNow }
}

test('a sign-in replaces the whole file, for its owner only, and counts at once', async () => {
  const { path, changes, saveNuvroCreds, loadNuvroCreds, tokenNow } = savedSignIns()
  mkdirSync(join(path, '..'))
  writeFileSync(path, '{"token":"old","theme":"dark"}', { mode: 0o644 })
  expect(await tokenNow()).toBe('old')
  await saveNuvroCreds(answer)
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({
    token: 'first',
    refresh_token: 'r1',
    email: 'ann@nuvro.example',
    user_id: 'ann',
    provider: 'nuvro',
    saved_at: '1970-01-01T00:00:00.000Z',
  })
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(loadNuvroCreds().token).toBe('first')
  expect(changes).toEqual(['begun', 'ended'])
})

test('a sign-in that cannot be saved is told and signs nobody in', async () => {
  const { path, changes, saveNuvroCreds, tokenNow } = savedSignIns()
  await expect(saveNuvroCreds({ email: 'ann@nuvro.example' })).rejects.toThrow(
    'Nuvro did not return an access token',
  )
  writeFileSync(join(path, '..'), 'a file in place of the folder')
  await expect(saveNuvroCreds(answer)).rejects.toThrow('Your sign-in could not be saved.')
  expect(await tokenNow()).toBe(undefined)
  expect(changes).toEqual(['begun', 'ended'])
})

test('a file that is just being written signs nobody out, unless it stays like that', async () => {
  const { path, clock, saveNuvroCreds, tokenNow } = savedSignIns()
  await saveNuvroCreds(answer)
  writeFileSync(path, '{"token":"sec')
  clock.now = 5000
  expect(await tokenNow()).toBe('first')
  writeFileSync(path, '{"token":"second"}')
  clock.now = 9999
  expect(await tokenNow()).toBe('first')
  clock.now = 10_000
  expect(await tokenNow()).toBe('second')

  writeFileSync(path, '')
  clock.now = 15_000
  expect(await tokenNow()).toBe('second')
  clock.now = 20_000
  expect(await tokenNow()).toBe(undefined)
})

test('the command-line tool signs out by deleting the file', async () => {
  const { path, clock, saveNuvroCreds, tokenNow } = savedSignIns()
  await saveNuvroCreds(answer)
  rmSync(path)
  clock.now = 5000
  expect(await tokenNow()).toBe(undefined)
})

test('who signs out stays signed out, also when a reading of the file began before', async () => {
  const { path, clock, file, saveNuvroCreds, deleteNuvroCreds, tokenNow } = savedSignIns()
  await saveNuvroCreds(answer)
  clock.now = 5000
  const { read } = file
  file.read = async () => {
    const saved = await read()
    await deleteNuvroCreds()
    return saved
  }
  expect(await tokenNow()).toBe(undefined)
  expect(await tokenNow()).toBe(undefined)
  expect(existsSync(path)).toBe(false)
})

test('a file that cannot be deleted at sign-out is emptied, and else the person is still signed in', async () => {
  const { path, clock, saveNuvroCreds, deleteNuvroCreds, tokenNow } = savedSignIns()
  await saveNuvroCreds(answer)
  vi.mocked(rm).mockRejectedValueOnce(new Error('EPERM'))
  await deleteNuvroCreds()
  clock.now = 5000
  expect(await tokenNow()).toBe(undefined)

  await saveNuvroCreds(answer)
  rmSync(path)
  mkdirSync(path)
  await expect(deleteNuvroCreds()).rejects.toThrow()
  expect(await tokenNow()).toBe('first')
})
