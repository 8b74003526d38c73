import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { isPidAlive } from '../../base/process/processIdentity'
import { stagingFor } from '../client/staging'
import { createHandoff } from './handoff'
import { readHandoff, writeHandoff } from './note'
import { closeUpdatingNotice } from './notice'
import { guardReopenDuringUpdate } from './reopenGuard'

function duringSwap() {
  const mac = fakeMac()
  const appPath = join(temporaryFolder(), 'Nuvro')
  const { folder, installerPid } = stagingFor(appPath)
  mkdirSync(folder)
  writeFileSync(installerPid, String(process.pid))
  const needs = {
    folder: temporaryFolder(),
    version: '1.0.0',
    machine: mac.machine,
    env: {},
    appPath,
    logTelemetry: vi.fn(),
  }
  function isSentAway(pause = () => {}) {
    const exit = vi.fn()
    guardReopenDuringUpdate({ ...needs, exit, pause })
    return exit.mock.calls.length > 0
  }
  return { mac, needs, isSentAway, endInstaller: () => rmSync(installerPid) }
}

test('one notice stands from the quit, through two reopenings, to the start of the new version', async () => {
  const { mac, needs, isSentAway } = duringSwap()
  mac.answer('osascript', { hangs: true })
  createHandoff(needs).begin('1.1.0')
  const { noticePid } = readHandoff(needs.folder)!
  await expect.poll(() => mac.calls(), { timeout: 10_000 }).toHaveLength(1)
  expect([isSentAway(), isSentAway(), isSentAway()]).toEqual([true, true, false])
  expect(readHandoff(needs.folder)).toMatchObject({ noticePid, toVersion: '1.1.0' })

  createHandoff({ ...needs, version: '1.1.0' }).finish()
  expect(needs.logTelemetry.mock.calls).toMatchObject([['update_relaunched', { ok: true, reopens: 2 }]])
  expect(readHandoff(needs.folder)).toBeNull()
  await expect.poll(() => isPidAlive(noticePid), { timeout: 10_000 }).toBe(false)
})

test.each([
  ['the new version', { fromVersion: '0.9.0' }],
  ['an old note', { ts: Date.now() - 6 * 60_000 }],
  ['a note from the future', { ts: Date.now() + 3_600_000 }],
  ['a damaged note', { ts: Number.NaN }],
  ['an installer that ends between the two looks', null],
])('a launch is let in with %s', (_, changed) => {
  const { needs, isSentAway, endInstaller } = duringSwap()
  writeHandoff(needs.folder, {
    ts: Date.now(),
    fromVersion: '1.0.0',
    toVersion: null,
    noticePid: null,
    reopens: 0,
    ...changed,
  })
  expect(isSentAway(changed ? undefined : endInstaller)).toBe(false)
})

test("another program that has the notice's id by now is left alone", async () => {
  expect(await closeUpdatingNotice(process.pid, fakeMac().machine)).toBe(false)
})
