/**
 * An engine lane: how one engine answers chats. A lane joins with `chat.addLane` in its area's assembly; the windows'
 * start messages, stops and additions to running turns all reach it from there.
 *
 * What a lane keeps running outside the tracked handles it also enters in the running work
 * (`lib/application/requests/runningWork.ts`), once, so that a quit ends it and the pruning of old turns leaves it alone.
 */

import type { Page } from '../security/pages'
import type { AbortSource } from './abortSources'
import type { TurnAddress } from './turnReply'

/** In the order in which a stop goes through them. `handle` is what a lane has tracked for the turn. */
export const STOP_ORDER = ['nuvro2', 'handle', 'cursor', 'claude', 'codex', 'devin', 'acp'] as const

/** Lanes outside the stop's order have a tracked handle for every turn, and need no stop of their own. */
export type LaneName =
  Exclude<(typeof STOP_ORDER)[number], 'handle'> | 'remote' | 'business' | 'grok' | 'muse' | 'home' | 'qv'

export interface EngineLane {
  readonly name: LaneName

  /**
   * By the bridge member that starts a turn. The chat already belongs to the window. The promise settles once the turn
   * runs by itself or has ended; until then a window that closes has the turn stopped again and again.
   */
  readonly starts: { readonly [member: string]: (start: never, page: Page) => unknown }

  /**
   * Reaches the turn if this lane serves it outside the tracked handles. The stop is already on record: the request is
   * in `abortedRequests`, its end is logged and the window has its chat back. The lane tells the window, now or when
   * the engine has ended, forgets the turn before it ends a process, and doesn't throw.
   */
  stop?(requestId: string, source: AbortSource): void

  /** Adds the person's words to a running turn of this page; false when the turn can't take them. */
  steer?(turn: TurnAddress, text: string): Promise<boolean>
}
