/**
 * The runs that more than one area looks at: members and missions at work, and chats on the Cursor lane. Whoever
 * starts a run adds it and takes it out when it has ended; that a quit ends it is settled here.
 */

import { ignoreFailure } from '../../base/async/outcomes'
import { createActiveRuns } from '../../members/loops/activeRuns'
import type { Work } from '../../members/startWork'
import type { Page } from '../../security/pages'
import type { RunningWork } from './runningWork'

export interface CursorRun {
  /** Sends its window the stop's marker. */
  tellStopped(): void
  /** Of a turn on this computer: completes its meter. */
  reportStopped?(): void
  /** Of a turn on this computer: cancels its run and closes its agent. */
  cancel?(): void
}

export interface MissionRun extends Work {
  kind: 'mission'
  missionId: string
}

export interface AlwaysOnTimer {
  root: string
  slug: string
  /** The page that hears of the ticks. */
  sender?: Page
  intervalMinutes: number
  timer: NodeJS.Timeout
  nextTickAt: number
}

export type Runs = ReturnType<typeof createRuns>

export function createRuns(runningWork: RunningWork) {
  /** By the request id of the turn. */
  const activeCursorRuns = new Map<string, CursorRun>()
  /** By run id. */
  const activeMissionRuns = new Map<string, MissionRun>()
  const memberRuns = createActiveRuns()
  /** By project root and member. */
  const memberAlwaysOnTimers = new Map<string, AlwaysOnTimer>()

  runningWork.enter('cursorRuns', {
    serves: requestId => activeCursorRuns.has(requestId),
    end() {
      for (const run of activeCursorRuns.values()) {
        ignoreFailure(() => run.reportStopped?.())
        ignoreFailure(() => run.cancel?.())
      }
      activeCursorRuns.clear()
    },
  })
  runningWork.enter('alwaysOnTimers', {
    end() {
      for (const { timer } of memberAlwaysOnTimers.values()) clearInterval(timer)
      memberAlwaysOnTimers.clear()
    },
  })
  // These two stay listed: their own ends still write down how they went.
  runningWork.enter('missionRuns', {
    end() {
      for (const { child } of activeMissionRuns.values()) ignoreFailure(() => child?.kill('SIGTERM'))
    },
  })
  runningWork.enter('memberRuns', { end: memberRuns.stopAll })

  return {
    activeCursorRuns,
    activeMissionRuns,
    memberRuns,
    memberAlwaysOnTimers,
  }
}
