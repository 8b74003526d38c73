/**
 * Whether the person has dealt with the one-time card that asks for Full Disk Access. Once they have, in whatever
 * way, it doesn't come back.
 */
import { readJsonFileAsync } from '../base/files/fileProbes'
import type { QueueFileWrite } from '../base/files/fileQueue'

export interface PermissionAct {
  source: 'permission_moment' | 'imessage_permissions' | 'dismissed'
  dismissed?: true
}

interface PermissionMomentState {
  fullDiskAccess?: Partial<PermissionAct> & { seen?: boolean; seenAt?: string; updatedAt?: string }
}

export interface PermissionMomentNeeds {
  file: string
  queueFileWrite: QueueFileWrite
  now?: () => number
}

export type PermissionMoment = ReturnType<typeof createPermissionMoment>

export function createPermissionMoment({ file, queueFileWrite, now = Date.now }: PermissionMomentNeeds) {
  /** Null when nothing was written yet, or nothing that can be read: the card may then come once more. */
  const readFilePermissionMomentState = () => readJsonFileAsync(file) as Promise<PermissionMomentState | null>

  return {
    readFilePermissionMomentState,

    async markFullDiskAccessPermissionMomentSeen(act: PermissionAct): Promise<void> {
      const state = await readFilePermissionMomentState()
      const before = state?.fullDiskAccess
      const updatedAt = new Date(now()).toISOString()
      const fullDiskAccess = { ...before, seen: true, seenAt: before?.seenAt ?? updatedAt, ...act, updatedAt }
      await queueFileWrite(file, JSON.stringify({ ...state, fullDiskAccess }, null, 2))
    },
  }
}
