/** The model writes while heartbeats keep the lease. */
import { codeOf } from '../../base/errors'
import { hasText } from '../../base/json/fields'
import { LEASE_SECONDS, liveLease, matchingLease } from './lease'
import type { Draft } from './needs'
import type { Operation } from './operation'
import { FleetFailure } from './views'

const MOST_DRAFT_BYTES = 192 * 1024
const RULES =
  'Write a bounded text draft for this task. Return only the draft. Do not use tools, execute code, browse, send messages, or claim actions occurred.'

export interface Attempt {
  instructions: string
  startedAt: string
  finishedAt: string
  /** Set even if the draft is useless. */
  draft?: Draft
  /** Tells the backend why the draft is incomplete. */
  errorCode?: string
  /** The lease has ended or time is up: nothing may be delivered. */
  leaseFailure?: unknown
}

export async function draftUnderLease(
  operation: Operation,
  instructions: string,
  stop: AbortController,
): Promise<Attempt> {
  const { runHomeDraft, clock, heartbeatMs = 60_000, draftLimitMs = 120_000 } = operation.needs
  const { signal } = stop
  const isoNow = () => new Date(clock()).toISOString()
  let leaseFailure: unknown
  let beating: Promise<void> | undefined

  function giveUp(failure: unknown): void {
    leaseFailure ??= failure
    stop.abort(failure)
  }

  const heartbeats = setInterval(
    () => {
      beating ??= renewLease(operation)
        .catch(giveUp)
        .finally(() => {
          beating = undefined
        })
    },
    Math.max(5, heartbeatMs),
  ).unref()
  const limit = setTimeout(() => giveUp(new FleetFailure('run_timeout')), draftLimitMs).unref()

  const startedAt = isoNow()
  const prompt = `${RULES}\nTask: ${operation.run.title}\nInstructions: ${instructions}`
  let draft: Draft | undefined
  let errorCode: string | undefined
  try {
    const stopped = new Promise<undefined>(resolve =>
      signal.addEventListener('abort', () => resolve(undefined)),
    )
    draft = await Promise.race([
      stopped,
      runHomeDraft({ prompt, signal, maxTokens: 1024, timeoutMs: draftLimitMs }),
    ])
    errorCode = faultOf(draft)
  } catch (failure) {
    errorCode = codeOf(failure) || 'generation_failed'
  }
  if (signal.aborted) errorCode = codeOf(signal.reason) || 'run_interrupted'
  clearInterval(heartbeats)
  clearTimeout(limit)
  // The heartbeat saves the record, and two saves must not overlap.
  await beating
  return { instructions, startedAt, finishedAt: isoNow(), draft, errorCode, leaseFailure }
}

async function renewLease(operation: Operation): Promise<void> {
  const answer = await operation
    .callAboutRun('heartbeat', { lease_id: operation.run.lease?.lease_id, lease_seconds: LEASE_SECONDS })
    .catch(failure => {
      throw codeOf(failure) === 'server_refused' ? new FleetFailure('lease_lost') : failure
    })
  await operation.saveRun({ lease: liveLease(operation, matchingLease(operation, answer, 'lease_lost')) })
}

function faultOf(draft?: Draft): string | undefined {
  if (!draft || !hasText(draft.text) || Buffer.byteLength(draft.text) > MOST_DRAFT_BYTES)
    return 'invalid_output'
  return draft.finishReason === 'stop' ? undefined : 'incomplete_output'
}
