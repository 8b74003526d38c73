/** The screen stores only the last answer: the clock itself runs in the main process. */
import { createStore } from 'zustand/vanilla'
import { refuse } from '../../../lib/base/answers'
import type { ClockRequest, ClockState, ClockTransport } from '../../../types'

export interface ClockShown {
  clock?: ClockState
  isBusy: boolean
  error: string
  notice: string
  /** Undoes the action in the notice. */
  undo?: ClockRequest
}

/** Returns whether it worked. */
export type RunClock = (
  request: ClockRequest,
  noticeFor?: (clock: ClockState) => string,
  undo?: ClockRequest,
) => Promise<boolean>

export function createClockScreen(transport: ClockTransport = unavailable) {
  const state = createStore<ClockShown>(() => ({ isBusy: false, error: '', notice: '' }))
  const ask = (request: ClockRequest) =>
    transport(request).catch(() => refuse('Could not update Clock. Try again.'))
  let actions = 0
  let readError = ''

  const run: RunClock = async (request, noticeFor, undo) => {
    if (state.getState().isBusy) return false
    actions++
    state.setState({ isBusy: true, error: '', notice: '', undo: undefined })
    const answer = await ask(request)
    const outcome = answer.ok
      ? { clock: answer.state, notice: noticeFor?.(answer.state) ?? '', undo }
      : { error: answer.error }
    state.setState({ ...outcome, isBusy: false })
    return answer.ok
  }

  /** For changes by time or by another window. Disables no form and clears no message, as the person may be typing. */
  async function refresh(): Promise<void> {
    if (state.getState().isBusy) return
    const actionsBefore = actions
    const answer = await ask({ op: 'read' })
    if (actions !== actionsBefore) return
    const { clock, error } = state.getState()
    if (answer.ok) state.setState({ clock: answer.state, error: clock && error !== readError ? error : '' })
    else state.setState({ error: answer.error })
    readError = answer.ok ? '' : answer.error
  }

  const clearOutcome = () => state.setState({ error: '', notice: '', undo: undefined })

  return { state, run, refresh, clearOutcome }
}

const unavailable = async () => refuse('Clock is not available in this build.')
