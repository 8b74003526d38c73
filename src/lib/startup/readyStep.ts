import type { LogTelemetry } from '../telemetry/telemetryLog'
import type { WriteLaunchTrace } from './launchTrace'
import { describeError } from './processGuards'

export interface ReadyStepNeeds {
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

/**
 * Wraps what happens once the shell is ready. When that fails there may be no window, while this copy holds the lock
 * and sends every later launch away. So the person is told, and the process ends.
 */
export function guardReadyStep(readyStep: () => unknown, needs: ReadyStepNeeds): () => Promise<void> {
  const { writeLaunchTrace, rawEmitBootTelemetry, dialog, exit } = needs
  return async () => {
    try {
      await readyStep()
    } catch (error) {
      const { message, stack } = describeError(error)
      writeLaunchTrace('app-when-ready-failed', { message, stack })
      rawEmitBootTelemetry('main_ready_failed', { message: message.slice(0, 200) })
      console.error(error)
      try {
        await dialog.showMessageBox(startFailure(message))
      } catch {
        // The browser that draws the box may be what failed. Standard error has it all.
      }
      exit(1)
    }
  }
}

const startFailure = (message: string): ErrorBox => ({
  type: 'error',
  message: 'Nuvro could not start.',
  detail: `Please start it again. If it keeps happening, this is what went wrong: ${message}`,
  buttons: ['Quit'],
})
