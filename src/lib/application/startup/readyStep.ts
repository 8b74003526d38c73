/**
 * A start that fails can leave a copy without a window that still holds the lock and sends every later launch away.
 * So the failure is noted, the person is told, and the process ends.
 */
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { WriteLaunchTrace } from './launchTrace'
import { describeError } from './processGuards'

export interface StartFailureNeeds {
  writeLaunchTrace: WriteLaunchTrace
  rawEmitBootTelemetry: LogTelemetry
  dialog: { showMessageBox(box: ErrorBox): Promise<unknown> }
  exit: (code: number) => void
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
    // The browser that draws the box may be what failed. Standard error has it all.
  }
  exit(1)
}
