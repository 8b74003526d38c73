import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { findTeamHubMemberReviewGate, type TeamHubMemberReviewGate } from '../../../lib/teamHub/model'
import type { Result } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { memberActorId } from '../../teamHub/state/actorId'
import { hubModelOf } from '../../teamHub/state/hubModel'
import { memberActionsOf } from '../../teamHub/state/memberActions'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button } from '../../ui'
import type { TeammateProps } from './TeammateDashboard'
import { orThrow, useOutcome } from './useOutcome'

/** A step that the teammate has proposed. Its work waits until the person has accepted it or passed. */
export function ProposalSection({ projectId, member: { slug } }: TeammateProps) {
  const workbench = useWorkbench()
  const project = useActiveProject()
  const actorId = memberActorId(projectId, slug)
  const { acceptMemberReviewAndResume, passMemberReview } = memberActionsOf(workbench)
  const model = useStore(teamPanelOf(workbench).state, known => project && hubModelOf(known, project))
  const gate = useMemo(() => model && findTeamHubMemberReviewGate(model, actorId), [model, actorId])
  /** Hidden until the model drops it. */
  const [answered, setAnswered] = useState('')
  const { isBusy, attempt, outcome } = useOutcome()
  if (!gate || gate.experimentId === answered) return null

  const answer = (send: (actorId: string, gate: TeamHubMemberReviewGate) => Promise<Result>) =>
    attempt('Could not send your answer. Try again.', async () => {
      await orThrow(send(actorId, gate))
      setAnswered(gate.experimentId)
      return ''
    })
  return (
    <section aria-label="Proposal">
      <h3>Waiting for your answer</h3>
      <p>{gate.headline}</p>
      <div className="members-dashboard-actions">
        <Button
          size="small"
          look="primary"
          busy={isBusy}
          title={`+${gate.suggestedValue} REP`}
          onClick={() => answer(acceptMemberReviewAndResume)}
        >
          Accept
        </Button>
        <Button size="small" disabled={isBusy} onClick={() => answer(passMemberReview)}>
          Pass
        </Button>
      </div>
      {outcome}
    </section>
  )
}
