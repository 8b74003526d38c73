/**
 * A start that fails can leave a copy without a window that still holds the lock and sends every later launch away.
 * So the failure is noted, the person is told, and the process ends.
 */
import { codeOf } from '../../base/errors'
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

/** For whatever keeps the application from its first window. */
export async function tellStartFailure(error: unknown, needs: StartFailureNeeds): Promise<void> {
  const { writeLaunchTrace, rawEmitBootTelemetry, dialog, exit } = needs
  const { message, stack } = describeError(error)
  writeLaunchTrace('app-when-ready-failed', { message, stack })
  rawEmitBootTelemetry('main_ready_failed', { message: message.slice(0, 200) })
  console.error(error)
  try {
    await dialog.showMessageBox({
      type: 'error',
      message: 'Nuvro could not start.',
      detail: `Please start it again. If it keeps happening, this is what went wrong: ${message}`,
      buttons: ['Quit'],
    })
  } catch {
    // The browser that draws the box may be what failed.
    return leaveWithNotice(codeOf(error) === 'ENOSPC' ? FULL_DISK : message, needs)
  }
  exit(1)
}
