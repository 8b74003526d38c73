/** What happens when something goes wrong and no other code has dealt with it. */
import { format } from 'node:util'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { WriteLaunchTrace } from './launchTrace'

export interface ProcessGuardNeeds {
  writeLaunchTrace: WriteLaunchTrace
  /** Writes at once: the process ends right after. */
  rawEmitBootTelemetry: LogTelemetry
}

/** An exception that nobody caught ends the process, as it would without us. A lost promise doesn't. */
export function installProcessGuards({ writeLaunchTrace, rawEmitBootTelemetry }: ProcessGuardNeeds) {
  ignoreBrokenPipe(process.stdout)
  ignoreBrokenPipe(process.stderr)
  process.on('uncaughtExceptionMonitor', error => {
    const { message, stack } = describeError(error)
    writeLaunchTrace('uncaught-exception', { message, stack })
    rawEmitBootTelemetry('main_uncaught_exception', { message: message.slice(0, 200) })
  })
  process.on('unhandledRejection', reason => writeLaunchTrace('unhandled-rejection', describeError(reason)))
}

/** The reader of our output may have gone. Any other failure of the stream is raised. */
export function ignoreBrokenPipe(stream: NodeJS.WritableStream) {
  stream.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EPIPE') throw error
  })
}

/** Anything can be thrown, not only errors. */
export function describeError(thrown: unknown): { message: string; stack: string } {
  const { message, stack } = (thrown ?? {}) as { message?: unknown; stack?: unknown }
  return { message: String(message || format('%s', thrown)), stack: String(stack ?? '') }
}
