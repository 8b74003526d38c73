import { messageOf } from '../../../../lib/base/errors'
import type { TeamHubLoopControlState } from '../../../../types'

export interface TeamLoopSwitch {
  paused: boolean
  running: boolean
  resume?: () => Promise<Partial<TeamHubLoopControlState> | undefined>
  start: () => Promise<unknown>
  stop: () => Promise<unknown>
}

/** One switch for both the loop's brake and its run. Nothing starts while the brake is on. */
export async function toggleTeamLoop({ paused, running, resume, start, stop }: TeamLoopSwitch) {
  if (paused) {
    const answer = await (resume?.() ?? Promise.reject(new Error('loop control unavailable'))).catch(
      (error): Partial<TeamHubLoopControlState> => ({ ok: false, error: messageOf(error) }),
    )
    if (answer?.ok !== true || answer.paused !== false) {
      const error = `resume failed${answer?.error ? `: ${answer.error}` : ''}; the loop is still paused`
      return { paused: true, started: false, stopped: false, error }
    }
  }
  const [started, stopped] = [!running, running && !paused]
  if (started) await start()
  if (stopped) await stop()
  return { paused: false, started, stopped, error: undefined }
}
