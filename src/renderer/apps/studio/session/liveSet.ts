/** The set that is open in Ableton: a chosen clip, and the takes that the person can still keep or discard. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../../lib/base/errors'
import type { StudioResult } from '../../../../types'
import {
  askStudio,
  NO_MESSAGE,
  type StudioMember,
  type StudioMessage,
  type StudioRequest,
} from '../askStudio'

export interface LiveSetState extends StudioMessage {
  inspected?: StudioResult
  trackName: string
  slot: number
  /** The take from the last action. */
  take?: { id: string; label: string }
  isBusy: boolean
}

export function createLiveSet(studio: StudioMember) {
  const state = createStore<LiveSetState>(() => ({ ...NO_MESSAGE, trackName: '', slot: 0, isBusy: false }))

  async function run(request: StudioRequest): Promise<void> {
    if (state.getState().isBusy) return
    state.setState({ isBusy: true, isError: false })
    try {
      if (!studio) throw new Error('Studio needs the updated Nuvro Desktop app.')
      const answer = await askStudio(
        studio,
        request,
        'Studio could not finish. Check Ableton before retrying.',
      )
      state.setState(before => ({
        ...changesOf(before, request, answer),
        message: answer.message || 'Done.',
      }))
    } catch (error) {
      state.setState({ message: messageOf(error, 'Studio could not finish.'), isError: true })
    }
    state.setState({ isBusy: false })
  }

  return { state, run }
}

export const firstClipOf = (track?: NonNullable<StudioResult['tracks']>[number]) => ({
  trackName: track?.name ?? '',
  slot: track?.clips[0]?.slot ?? 0,
})

function changesOf(
  before: LiveSetState,
  { op, takeId }: StudioRequest,
  answer: StudioResult,
): Partial<LiveSetState> {
  const { inspected, trackName, slot } = before
  if (op === 'keep' || op === 'discard') {
    // Keeps the last take pending if another one was settled.
    const waiting = pendingTakesOf(before).filter(({ id }) => id !== takeId)
    return { take: undefined, inspected: inspected && { ...inspected, pendingTakes: waiting } }
  }
  const made = answer.takeId ? { take: { id: answer.takeId, label: `${trackName} · Clip ${slot + 1}` } } : {}
  if (op === 'load') return { ...made, inspected: undefined }
  if (op !== 'inspect') return made
  const isStillThere = answer.tracks?.some(({ name }) => name === trackName)
  return { ...made, inspected: answer, ...(!isStillThere && firstClipOf(answer.tracks?.[0])) }
}

export const pendingTakesOf = ({ take, inspected }: LiveSetState) => [
  ...(take ? [take] : []),
  ...(inspected?.pendingTakes ?? []).filter(({ id }) => id !== take?.id),
]
