/** Records every step as it happens, so that the handoffs that closed without a person can be counted. */
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { localDayKey } from '../../base/text/localDay'
import { lineStart } from '../../base/text/plainText'
import type { Handoff, HandoffState, StepIn } from './handoffState'

const EVENTS_KEPT = 30

type StepInName = Pick<StepIn, 'kind' | 'source'>

export type History = ReturnType<typeof createHistory>

export function createHistory(file: string, state: HandoffState, now: () => number) {
  async function log(handoff: Handoff | undefined, event: string, fields: object): Promise<void> {
    const at = new Date(now()).toISOString()
    const { id: handoffId = null, painId = null, owner = null } = handoff ?? {}
    const row = { kind: 'pain_handoff', event, at, date: localDayKey(at), handoffId, painId, owner }
    await appendJsonLines(file, [{ ...row, ...fields }])
    if (handoff) handoff.events = [...handoff.events, { event, at }].slice(-EVENTS_KEPT)
  }

  const keyOf = ({ kind, source }: StepInName) => `${kind}:${source}`

  return {
    log,

    /** Records each step-in only once, however often it is seen. */
    async addStepIn(
      handoff: Handoff | undefined,
      { kind, source }: StepInName,
      detail: string,
    ): Promise<void> {
      const stepIns = handoff?.stepIns ?? state.unlinkedStepIns
      const key = keyOf({ kind, source })
      if (stepIns.some(known => known.key === key)) return
      const stepIn = { kind, source, detail: lineStart(detail, 300) }
      stepIns.push({ key, ...stepIn, at: new Date(now()).toISOString() })
      await log(handoff, 'step_in', { stepIn })
    },

    async retractStepIn(handoff: Handoff, name: StepInName, why: string): Promise<void> {
      const found = handoff.stepIns.find(({ key }) => key === keyOf(name))
      if (!found) return
      handoff.stepIns = handoff.stepIns.filter(stepIn => stepIn !== found)
      await log(handoff, 'step_in_retracted', {
        stepIn: { ...name, detail: found.detail },
        why: lineStart(why, 300),
      })
    },
  }
}
