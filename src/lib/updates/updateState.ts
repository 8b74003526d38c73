/** The state of the update: one record for the process. Every change is broadcast, and logged if it is new. */
import type { UpdateStatus } from '../../types'
import type { LogTelemetry } from '../telemetry/logTelemetry'

export interface UpdateStateNeeds {
  feedUrl: string
  currentVersion: string
  broadcastUpdateState: (status: UpdateStatus) => void
  logTelemetry: LogTelemetry
}

export type UpdateState = ReturnType<typeof createUpdateState>

export function createUpdateState({
  feedUrl,
  currentVersion,
  broadcastUpdateState,
  logTelemetry,
}: UpdateStateNeeds) {
  const record: UpdateStatus = {
    enabled: false,
    feedUrl,
    status: 'idle',
    currentVersion,
    availableVersion: null,
    downloadedVersion: null,
    error: null,
    checkedAt: null,
    downloadedAt: null,
  }
  let lastLogged = ''

  return {
    updateStatus: (): UpdateStatus => ({ ...record }),

    setUpdateState(patch: Partial<UpdateStatus>): void {
      const { status, availableVersion, downloadedVersion, error } = Object.assign(record, patch)
      // In the log, `error` means a failed update, which a disabled build isn't.
      const why = status === 'disabled' ? { reason: error } : { error }
      const fields = { status, currentVersion, availableVersion, downloadedVersion, ...why }
      const line = JSON.stringify(fields)
      if (line !== lastLogged) logTelemetry('updater_state', fields)
      lastLogged = line
      broadcastUpdateState({ ...record })
    },
  }
}
