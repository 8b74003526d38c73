import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { asksForOwnUserData, ownUserDataDir } from './explicitUserData'

const folderOf = (argv: string[], env = {}, smokeDir = '') => {
  const launch = { argv: ['nuvro', ...argv], env, smokeDir, makeFolder: () => 'a new one' }
  const folder = ownUserDataDir(launch)
  // A copy that takes no lock must not use the person's folder.
  expect(asksForOwnUserData(launch.argv, env)).toBe(folder !== '')
  return folder
}

test.each([
  ['the switch with an equals sign', ['notes.md', '--user-data-dir=/a'], {}, '/a'],
  ['the switch with a blank', ['--user-data-dir', '/a'], {}, '/a'],
  ['the switch before the variable', ['--user-data-dir=/a'], { TARQUEN_USER_DATA_DIR: '/b' }, '/a'],
  ['the variable, from the working folder on', [], { TARQUEN_USER_DATA_DIR: ' b ' }, resolve('b')],
  ['a switch without a folder', ['--user-data-dir'], {}, 'a new one'],
  ['a self-test that is not switched on', [], { TARQUEN_VOICE_SMOKE_USER_DATA: '/a' }, 'a new one'],
  ['nothing but blanks', [], { TARQUEN_USER_DATA_DIR: '  ', TARQUEN_VOICE_SMOKE_USER_DATA: ' ' }, ''],
])('the folder of a launch: %s', (_, argv, env, folder) => {
  expect(folderOf(argv, env)).toBe(folder)
})

test('a self-test that is switched on has its own folder before any other', () => {
  const env = { TARQUEN_VOICE_SMOKE_USER_DATA: '/smoke' }
  expect(folderOf(['--user-data-dir=/a'], env, '/smoke')).toBe('/smoke')
})
