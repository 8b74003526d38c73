/**
 * A start that fails can leave a copy without a window that still holds the lock and sends every later launch away.
 * So the failure is noted, the person is told, and the process ends.
 */
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { FULL_DISK } from './fullDisk'
import type { WriteLaunchTrace } from './launchTrace'
import { describeError } from './processGuards'
import { leaveWithNotice, type SystemNoticeNeeds } from './systemNotice'

export interface StartFailureNeeds extends SystemNoticeNeeds {
  writeLaunchTrace: WriteLaunchTrace
  rawEmitBootTelemetry: LogTelemetry
  dialog: { showMessageBox(box: ErrorBox): Promise<unknown> }
}

interface ErrorBox {
  type: 'error'
  message: string
  detail: string
  buttons: string[]
}

/** Wraps what happens once the shell is ready. */
export function guardReadyStep(readyStep: () => unknown, needs: StartFailureNeeds): () => Promise<void> {
  return async () => {
    try {
      await readyStep()
    } catch (error) {
      await tellStartFailure(error, needs)
    }
  }
}

/** `error`: what kept the first window from opening. */
export async function tellStartFailure(error: unknown, needs: StartFailureNeeds): Promise<void> {
  const { writeLaunchTrace, rawEmitBootTelemetry, dialog, exit } = needs
  const { message, stack } = describeError(error)
  const known = knownReason(error)
  writeLaunchTrace('app-when-ready-failed', { message, stack })
  rawEmitBootTelemetry('main_ready_failed', { message: message.slice(0, 200) })
  try {
    await dialog.showMessageBox({
      type: 'error',
      message: 'Nuvro could not start.',
      detail: known ?? `Please start it again. If it keeps happening, this is what went wrong: ${message}`,
      buttons: ['Quit'],
    })
  } catch {
    // The browser that draws the box may be what failed.
    return leaveWithNotice(known ?? message, needs)
  }
  if (!known) console.error(error)
  exit(1)
}

/** What the person can mend. */
function knownReason(error: unknown): string | undefined {
  const { code = '', syscall, path } = (error ?? {}) as NodeJS.ErrnoException
  if (code === 'ENOSPC') return FULL_DISK
  // Node.js may say ENOENT of a folder that can't be made.
  if (path && (syscall === 'mkdir' || ['EACCES', 'EPERM', 'EROFS'].includes(code)))
    return `It may not write in ${folderAbove(path)}. Change that folder's permissions and start it again.`
}

/** The nearest that is there: of several folders to be made, the last is named. */
function folderAbove(path: string): string {
  const folder = dirname(path)
  return folder === path || existsSync(folder) ? folder : folderAbove(folder)
}
