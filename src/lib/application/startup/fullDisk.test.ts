import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { isStuckOnFullDisk } from './fullDisk'

const never = new Promise<void>(() => {})

test.each([
  ['that hangs without room is given up', never, Infinity, true],
  ['that is slow is waited for', never, 1, false],
  ['that works without room goes on', Promise.resolve(), Infinity, false],
])('a start %s', async (_, started, leastRoomBytes, isStuck) => {
  const watch = { started, folder: temporaryFolder(), patienceMs: 1, leastRoomBytes }
  expect(await isStuckOnFullDisk(watch)).toBe(isStuck)
})
