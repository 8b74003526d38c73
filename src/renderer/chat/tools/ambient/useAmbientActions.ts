import { useEffect, useReducer, useRef, useState } from 'react'
import type { AmbientCard, AmbientTap } from '../../../../types'
import { jobApprovalReducer, noJobApproval } from './jobApproval'
import { noOutcomeSave, outcomeSaveReducer } from './outcomeSave'

/** How many heard lines go with a missed request. */
const LINES_BEFORE = 3

/** What the person can do from the card of a listening session, and how it goes. */
export function useAmbientActions({ date, startedAt, review, reviewOnly, lastLines }: AmbientCard) {
  const [approval, tellApproval] = useReducer(jobApprovalReducer, noJobApproval)
  const [save, tellSave] = useReducer(outcomeSaveReducer, noOutcomeSave)
  const [taps, setTaps] = useState<Readonly<Record<string, AmbientTap>>>({})
  const lastAttempt = useRef(0)

  const session = reviewOnly
    ? { date: review?.date, sessionAt: review?.sessionAt }
    : { date, sessionAt: startedAt }

  // The card itself doesn't keep the taps.
  useEffect(() => {
    if (!date) return
    window.tarquen?.ambientOutcomeItems(date).then(
      ({ items = [] }) => {
        const kept = Object.fromEntries(items.flatMap(({ id, tap }) => (tap ? [[id, tap]] : [])))
        setTaps(known => ({ ...kept, ...known }))
      },
      // The person can tap again.
      () => {},
    )
  }, [date])

  async function approveAmbientJob(id: string): Promise<void> {
    const attempt = ++lastAttempt.current
    tellApproval({ type: 'start', id, attempt })
    const failure = await failureOf(
      window.tarquen?.nightModeApproveJob(id) ?? { ok: false, error: 'Task approval is unavailable' },
      'Could not approve task',
    )
    if (failure) tellApproval({ type: 'error', id, message: failure })
    tellApproval({ type: 'finish', attempt })
  }

  async function saveOutcome(
    id: string,
    answer: Promise<Answer> | undefined,
    failureWords: string,
  ): Promise<boolean> {
    const attempt = ++lastAttempt.current
    tellSave({ type: 'start', id, attempt })
    const failure = await failureOf(answer, failureWords)
    if (failure) tellSave({ type: 'error', message: failure })
    tellSave({ type: 'finish', attempt })
    return !failure
  }

  return {
    approval,
    save,
    taps,
    approveAmbientJob,
    undoAutoAction: (id: string) => saveOutcome(id, window.tarquen?.nightModeUndo(id), 'Could not undo that'),
    /** An item of an earlier session lies under its own day. */
    async tapAmbientOutcome(id: string, tap: AmbientTap, date = session.date): Promise<void> {
      if (!date) return
      const answer = window.tarquen?.ambientOutcomeTap({ date, id, tap })
      if (await saveOutcome(id, answer, 'Could not save outcome')) setTaps(known => ({ ...known, [id]: tap }))
    },
    /** True once it is kept. */
    async saveMissedRequest(text: string): Promise<boolean> {
      const { date, sessionAt } = session
      if (!date || !sessionAt) return false
      const previousLines = lastLines.slice(-LINES_BEFORE).map(line => line.text)
      const answer = window.tarquen?.ambientOutcomeMissed({ date, sessionAt, text, previousLines })
      return saveOutcome('missed', answer, 'Could not save missed request')
    },
  }
}

interface Answer {
  ok: boolean
  error?: string | null
}

/** Empty when it worked. */
async function failureOf(answer: Promise<Answer> | Answer | undefined, otherwise: string): Promise<string> {
  try {
    const result = await answer
    return result?.ok ? '' : result?.error || otherwise
  } catch {
    return otherwise
  }
}
