import type { Bridge } from '../../../../bridge/page'
import { clampInteger } from '../../../lib/base/text/clampInteger'
import { confirmAutonomy } from '../../security/confirmAutonomy'

export interface TeamLoopSwitchNeeds {
  bridge: Pick<Bridge, 'createActionIntentTicket' | 'setTeamHubLoopControl' | 'startTeamHubLoopDuration'>
  /** The active project's folder. */
  projectPath: string | undefined
  /** Shows that a start is under way, until the function that it returns is called. */
  markStarting(): () => void
  /** Reads the loop's state again, by which the person learns whether it runs. */
  refresh(): Promise<unknown>
}

/** Switches the team's loop on: without end, or for some minutes. */
export async function startTeamLoopFromVoice(
  { bridge, projectPath, markStarting, refresh }: TeamLoopSwitchNeeds,
  { infinite = true, minutes }: { infinite?: boolean; minutes?: number } = {},
): Promise<void> {
  if (!projectPath) return
  const unmark = markStarting()
  try {
    // After a no, a paused loop stays paused.
    const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'team-hub-loop-execute').catch(
      () => undefined,
    )
    if (!confirmAutonomyPolicy) return
    const length = infinite
      ? ({ mode: 'infinity', intervalMinutes: 15 } as const)
      : { minutes: clampInteger(minutes || 15, 1, 60, 15) }
    // A failure shows in the refreshed state.
    await bridge
      .setTeamHubLoopControl({
        projectPath,
        action: 'resume',
        actor: 'operator',
        reason: 'Team loop switched on',
      })
      .catch(() => {})
    await bridge
      .startTeamHubLoopDuration({ projectPath, execute: true, confirmAutonomyPolicy, ...length })
      .catch(() => {})
    await refresh()
  } finally {
    unmark()
  }
}
