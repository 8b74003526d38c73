import { expect, test } from 'vitest'
import { detectSelfTest } from './selfTest'

const folder = { TARQUEN_VOICE_SMOKE_USER_DATA: '/voice', TARQUEN_UPDATE_SMOKE_USER_DATA: '/update' }

test.each([
  ['the folder alone switches nothing on', folder, false, ''],
  ['only "1" does', { ...folder, TARQUEN_VOICE_SMOKE: 'true' }, false, ''],
  ['nor does a switch that nobody knows', { ...folder, TARQUEN_OTHER_SMOKE: '1' }, false, ''],
  [
    'of two folders the one of the earlier self-test',
    {
      TARQUEN_BUSY_STATE_SMOKE: '1',
      TARQUEN_BUSY_STATE_SMOKE_USER_DATA: '/busy',
      TARQUEN_VOICE_SMOKE_USER_DATA: '/voice',
    },
    true,
    '/voice',
  ],
  ['a self-test without a folder', { TARQUEN_VOICE_SMOKE: '1' }, true, ''],
  ['the folder of an update comes first', { ...folder, TARQUEN_VOICE_SMOKE: '1' }, true, '/update'],
  [
    'updates are tested in test runs',
    { ...folder, TARQUEN_UPDATE_SMOKE: '1', NODE_ENV: 'test' },
    true,
    '/update',
  ],
  ['and in no others', { ...folder, TARQUEN_UPDATE_SMOKE: '1' }, false, ''],
])('%s', (_, env, on, userDataDir) => {
  expect(detectSelfTest(env)).toEqual({ on, userDataDir })
})
