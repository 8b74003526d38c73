/** Tells the one window that started a member's run how it goes. The run goes on when that window has gone. */
import type { Readable } from 'node:stream'
import type { MemberLoopEvent, MemberOperateEvent, MemberOperateProgress } from '../../../types'
import { ignoreFailure } from '../../base/async/outcomes'
import { messageOf } from '../../base/errors'
import { readWorkerLines } from '../../base/process/readWorkerLines'
import { truncate } from '../../base/text/plainText'
import { memberOperateProgressFromLine } from '../../memberRuns/memberRuns'
import type { Page } from '../../security/pages'
import type { LogTelemetry } from '../../telemetry/logTelemetry'

const LONGEST_LINE = 6000

export type Sender = Page | null | undefined

/** What every event of one run carries. */
export type RunAddress = Pick<MemberLoopEvent, 'slug' | 'projectPath' | 'runId' | 'keepWorking'>

export interface LineHooks {
  /** Only progress reaches the window. */
  suppressRaw?: boolean
  onProgress?: (progress: MemberOperateProgress) => unknown
  /** Every line that is no progress. */
  onLine?: (line: string) => unknown
}

export interface RunEventsNeeds {
  push(page: Page, name: 'onMemberLoopEvent', event: MemberLoopEvent): void
  push(page: Page, name: 'onMemberOperateEvent', event: MemberOperateEvent): void
  logTelemetry: LogTelemetry
}

export type RunEvents = ReturnType<typeof createRunEvents>

export function createRunEvents({ push, logTelemetry }: RunEventsNeeds) {
  function tell(sender: Sender, backend: string, { slug, runId }: RunAddress, send: (page: Page) => void) {
    if (!sender || sender.isDestroyed()) return false
    try {
      send(sender)
      return true
    } catch (error) {
      logTelemetry('renderer_send_failed', { backend, reason: messageOf(error), slug, runId })
      return false
    }
  }

  /** True when the event was sent. */
  const sendMemberLoopEvent = (sender: Sender, event: MemberLoopEvent): boolean =>
    tell(sender, 'member-loop', event, page => push(page, 'onMemberLoopEvent', event))

  const sendMemberOperateEvent = (sender: Sender, event: MemberOperateEvent): boolean =>
    tell(sender, 'member-operate', event, page => push(page, 'onMemberOperateEvent', event))

  /** Turns one output of a worker into events. A hook that fails loses no line. */
  function streamMemberLoopLines(
    child: Record<'stdout' | 'stderr', Readable>,
    type: 'stdout' | 'stderr',
    sender: Sender,
    run: RunAddress,
    { suppressRaw, onProgress, onLine }: LineHooks = {},
  ): void {
    readWorkerLines(child[type], text => {
      const line = text.trimEnd()
      if (!line) return
      const progress = memberOperateProgressFromLine(line)
      if (progress) {
        ignoreFailure(() => onProgress?.(progress))
        sendMemberOperateEvent(sender, { ...run, type: 'progress', progress })
        return
      }
      ignoreFailure(() => onLine?.(line))
      const shown = truncate(line, LONGEST_LINE, '...')
      if (!suppressRaw) sendMemberLoopEvent(sender, { ...run, type, line: shown })
    })
  }

  return { sendMemberLoopEvent, sendMemberOperateEvent, streamMemberLoopLines }
}
