/** Takes down what people do in the task views, and why a task that a chat had linked didn't start. */

import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'
import { linkedTaskStartFailureReason } from '../../lib/tasks/linkedTaskStartFailure'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { compactTaskUxTelemetry } from '../../lib/telemetry/taskUxTelemetry'

export interface TaskTelemetryNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  logTelemetry: LogTelemetry
  /** Where the command-line tool was found. */
  nuvroCliSource: () => string
}

export function taskTelemetryFeature(needs: TaskTelemetryNeeds): void {
  const { bridge, isTrustedSender, logTelemetry, nuvroCliSource } = needs

  bridge.handle('logTaskUxEvent', payload => {
    const fields = compactTaskUxTelemetry(payload)
    const action = String(fields.action ?? '').trim()
    if (!action) return refuse('action required')
    logTelemetry('task_ux_event', { surface: 'tasks', ...fields, action })
    return { ok: true }
  })

  bridge.handle('recordLinkedTaskStartFailure', (payload, message) => {
    const stage = payload?.stage
    if (!isTrustedSender(message) || (stage !== 'delegate' && stage !== 'claim')) return { ok: false }
    const reason = linkedTaskStartFailureReason(payload.reason)
    logTelemetry('linked_task_start_failed', { stage, reason, cliSource: nuvroCliSource() })
    return { ok: true }
  })
}
