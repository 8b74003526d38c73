/** The screen stores only the last answer: sessions are in the log, which other programs write too. */
import { createStore } from 'zustand/vanilla'
import { refuse } from '../../../lib/base/answers'
import type { Divuved99Kind, Divuved99Request, Divuved99Result } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'

export type Snapshot = Extract<Divuved99Result, { ok: true }> & {
  /** On the window's monotonic clock. The countdown starts here. */
  arrivedAt: number
}

export interface DivuvedShown {
  snapshot?: Snapshot
  pollError: string
  writeError: string
  isWriting: boolean
  /** The door that is open. */
  door: Divuved99Kind | null
  /** The session that has ended while the screen was shown. */
  finish: { kind: Divuved99Kind; minutes: number; isDone: boolean } | null
}

export function createDivuvedScreen(
  divuved99: (request: Divuved99Request) => Promise<Divuved99Result> = unavailable,
) {
  const state = createStore<DivuvedShown>(() => ({
    pollError: '',
    writeError: '',
    isWriting: false,
    door: null,
    finish: null,
  }))
  let attempts = 0
  let newestAnswered = 0

  return {
    state,

    async poll(op: 'state' | 'sync' = 'state'): Promise<void> {
      const { answer, isLate } = await ask({ op })
      if (!answer.ok && !isLate) state.setState({ pollError: answer.error })
    },

    /** One request at a time: a second press sends nothing. */
    async write(request: Divuved99Request): Promise<void> {
      if (state.getState().isWriting) return
      state.setState({ isWriting: true, writeError: '' })
      const { answer } = await ask(request)
      state.setState({ isWriting: false, writeError: answer.ok ? '' : answer.error })
    },

    openDoor: (door: Divuved99Kind | null) => state.setState({ door, finish: null }),
  }

  async function ask(request: Divuved99Request) {
    const attempt = ++attempts
    const answer = await divuved99(request).catch(error =>
      refuse(plainErrorText(error, 'Could not update this session.')),
    )
    const isLate = attempt < newestAnswered
    if (answer.ok && !isLate) {
      newestAnswered = attempt
      state.setState(shown => received(shown, { ...answer, arrivedAt: performance.now() }))
    }
    return { answer, isLate }
  }
}

function received({ snapshot: before }: DivuvedShown, snapshot: Snapshot): Partial<DivuvedShown> {
  const fresh = { snapshot, pollError: '' }
  if (snapshot.state.current) return { ...fresh, door: null, finish: null }
  if (!before?.state.current) return fresh
  // Searches the week, as a session may end after midnight.
  const isDone = snapshot.week.some(
    ({ date, minutes }) => minutes > (before.week.find(day => day.date === date)?.minutes ?? 0),
  )
  const { kind, minutes } = before.state.current
  return { ...fresh, finish: { kind, minutes, isDone } }
}

const unavailable = async () => refuse('Divuved 99 is unavailable in this window.')
