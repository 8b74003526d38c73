import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { noSecurityNeighbours } from '../../../test/support/neighbours'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createPermissionMoment } from '../../lib/security/permissionMoment'
import { permissionsFeature } from './permissionRequests'

function permissions(platform: NodeJS.Platform) {
  const { bridge, tarquen } = fakeBridge()
  const file = join(temporaryFolder(), 'permission-moment.json')
  let time = Date.UTC(2026, 0, 1)
  const openExternal = vi.fn(async (_address: string) => {})
  const askForAccess = vi.fn(() => Promise.reject(new Error('no helper')))
  permissionsFeature({
    bridge,
    platform,
    openExternal,
    permissionMoment: createPermissionMoment({ file, now: () => time, ...createFileQueue() }),
    computerUse: { ...noSecurityNeighbours.computerUse, askForAccess },
    messages: noSecurityNeighbours.messages,
  })
  const tomorrow = () => {
    time += 24 * 60 * 60_000
  }
  const opened = () => openExternal.mock.calls.map(([address]) => address.split('Privacy_')[1])
  const moment = () => JSON.parse(readFileSync(file, 'utf8'))
  return { tarquen, file, openExternal, opened, askForAccess, moment, tomorrow }
}

test('on a Mac each request opens its pane of System Settings', async () => {
  const { tarquen, opened, askForAccess } = permissions('darwin')
  const { openPermissionPane } = tarquen.computerUse
  const answers = [
    await tarquen.openFullDiskAccess(),
    await tarquen.openIMessagePermissions(),
    await tarquen.openMicrophonePermissions(),
    await openPermissionPane('screen'),
    await openPermissionPane('accessibility'),
  ]
  expect(answers).toEqual(answers.map(() => ({ ok: true })))
  expect(opened()).toEqual(['AllFiles', 'AllFiles', 'Microphone', 'ScreenCapture', 'Accessibility'])
  expect(askForAccess.mock.calls).toEqual([['screen'], ['accessibility']])
})

test('elsewhere each says what it needs, and opens nothing', async () => {
  const { tarquen, openExternal } = permissions('linux')
  const { openPermissionPane } = tarquen.computerUse
  const answers = [
    await tarquen.openFullDiskAccess(),
    await tarquen.openIMessagePermissions(),
    await tarquen.triggerIMessagePermission(),
    await tarquen.openMicrophonePermissions(),
    await openPermissionPane('screen'),
    await openPermissionPane('camera' as 'screen'),
  ]
  expect(answers.map(({ error }) => error)).toEqual([
    'Full Disk Access is a macOS setting.',
    'iMessage local setup requires macOS.',
    'iMessage local setup requires macOS.',
    'Microphone permissions are managed in macOS System Settings.',
    'Computer use permissions are macOS settings.',
    'pane must be "screen" or "accessibility".',
  ])
  expect(openExternal).not.toHaveBeenCalled()
})

test('a pane that does not open is told, and the card for it stays', async () => {
  const { tarquen, openExternal, moment } = permissions('darwin')
  openExternal.mockRejectedValueOnce(new Error('System Settings is missing.')).mockRejectedValueOnce('')
  expect(await tarquen.openFullDiskAccess()).toEqual({ ok: false, error: 'System Settings is missing.' })
  expect(await tarquen.openMicrophonePermissions()).toEqual({
    ok: false,
    error: 'Could not open Microphone settings.',
  })
  expect(moment).toThrow('no such file')
})

test('a dismissed card stays dismissed, with the time it was first dealt with', async () => {
  const { tarquen, file, moment, tomorrow } = permissions('darwin')
  writeFileSync(file, '{"other": 1}')
  expect(await tarquen.dismissPermissionMoment()).toEqual({ ok: true })
  tomorrow()
  await tarquen.openFullDiskAccess()
  expect(moment()).toEqual({
    other: 1,
    fullDiskAccess: {
      seen: true,
      seenAt: '2026-01-01T00:00:00.000Z',
      source: 'permission_moment',
      dismissed: true,
      updatedAt: '2026-01-02T00:00:00.000Z',
    },
  })
})
