/** A session's use of the cloud engine: its cost, and what happens when access is refused. */
import { recordOf } from '../../../base/json/fields'
import { isListening, type LaneContext } from '../session'
import type { Speaker } from './speaker'

export type CloudLane = ReturnType<typeof createCloudLane>

export function createCloudLane({ session, needs, emit }: LaneContext, speaker: Speaker) {
  let creditsSpent = 0
  let hasToldOfRefusal = false

  function onCharge(credits: number): void {
    if (!Number.isFinite(credits) || credits <= 0) return
    creditsSpent += credits
    emit()
  }

  return {
    creditsSpent: () => creditsSpent,

    async ask(
      prompt: string,
      options: { model: string; maxOutputTokens: number; onDelta?(text: string): void },
    ) {
      if (!needs.nuvro) throw new Error('Nuvro Ambient stream is unavailable')
      return needs.nuvro.ask(prompt, { ...options, onCharge })
    },

    /** Returns whether the error refused access. If so, the session only captures from now on. */
    handleAccessError(error: unknown): boolean {
      const { statusCode, status } = recordOf(error)
      if (![401, 403].includes(Number(statusCode ?? status))) return false
      session.isCaptureOnly = true
      if (!hasToldOfRefusal && isListening(session)) {
        hasToldOfRefusal = true
        speaker.speak('Sign in to Nuvro for answers.', 'fast')
      }
      emit()
      return true
    },
  }
}
