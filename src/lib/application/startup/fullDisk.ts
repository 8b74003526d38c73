/**
 * On a disk without any room the browser neither opens a window nor gives up, also not once there is room again. The
 * copy would hold the lock for ever and send every later launch away.
 */
import { statfs } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'

export const FULL_DISK = 'The disk is full. Free some space and start it again.'

const PATIENCE_MS = 15_000
const LEAST_ROOM_BYTES = 1024 * 1024

export interface FullDiskWatch {
  /** Settles when the browser stands. */
  started: Promise<void>
  /** Where the browser writes. */
  folder: string
  patienceMs?: number
  leastRoomBytes?: number
}

/** A start that is merely slow is waited for. */
export async function isStuckOnFullDisk(watch: FullDiskWatch): Promise<boolean> {
  const { started, folder, patienceMs = PATIENCE_MS, leastRoomBytes = LEAST_ROOM_BYTES } = watch
  const isLate = await Promise.race([started.then(() => false), sleep(patienceMs, true, { ref: false })])
  // A folder that can't be looked at tells nothing of its disk.
  const disk = isLate && (await statfs(folder).catch(() => undefined))
  return !!disk && disk.bavail * disk.bsize < leastRoomBytes
}
