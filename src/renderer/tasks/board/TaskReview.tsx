import { useEffect, useReducer, useState } from 'react'
import type { CareerXpSnapshot } from '../../../types'
import { useWorkbench } from '../../frame'
import { isFreshTicket, type TaskBoardItem } from '../model/boardState'
import { VERIFICATION_READY, verificationChatState } from '../model/verificationChat'
import { useBoardSession, useBoardState, useIsBusy } from './boardContext'
import { ReviewProofCard } from './ReviewProofCard'

/** The first press has an agent verify the proof, the second accepts it. */
export function TaskReview({ item, proof }: { item: TaskBoardItem; proof: string }) {
  const { key, task } = item
  const { bridge } = useWorkbench()
  const { board, actions, startVerificationChat } = useBoardSession()
  const [verification, tell] = useReducer(verificationChatState, VERIFICATION_READY)
  const [careerXp, setCareerXp] = useState<CareerXpSnapshot>()
  const busy = useIsBusy(key)
  const note = useBoardState(state => state.revisionNotes[key] ?? '')
  const reviewError = useBoardState(state => state.reviewErrors[key])
  const acceptReady = useBoardState(state => isFreshTicket(state.tickets[key], task, Date.now()))
  useEffect(() => {
    bridge.getCareerXpSnapshot().then(
      snapshot => setCareerXp(snapshot.ok ? snapshot : undefined),
      // The card needs no XP.
      () => {},
    )
  }, [bridge])

  return (
    <ReviewProofCard
      task={task}
      proof={proof}
      careerXp={careerXp}
      busy={busy}
      note={note}
      onNoteChange={typed => board.dispatch({ type: 'revisionNoteChanged', key, note: typed })}
      onRevise={() => actions.reviseTaskFromBoard(item, note)}
      onReviewAndApprove={() =>
        acceptReady ? actions.completeTaskFromBoard(item, proof) : startVerificationChat(item, tell)
      }
      verifyChatBusy={verification.kind === 'starting'}
      acceptReady={acceptReady}
      verifyError={(verification.kind === 'failed' && verification.message) || reviewError}
    />
  )
}
