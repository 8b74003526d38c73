import { trimmedTextOf } from '../../../lib/base/json/fields'
import type { CareerXpSnapshot, TaskProjectionTask } from '../../../types'
import { Button, TextField } from '../../ui'
import { withShortIds } from '../model/taskLines'

export interface ReviewProofCardProps {
  task: TaskProjectionTask
  proof: string
  careerXp?: Pick<CareerXpSnapshot, 'totalXp'>
  busy: boolean
  note: string
  onNoteChange: (note: string) => void
  onRevise: () => void
  onReviewAndApprove: () => void
  verifyChatBusy?: boolean
  /** A fresh review ticket exists: the next press accepts. */
  acceptReady: boolean
  verifyError?: string
}

export function ReviewProofCard({
  task,
  proof,
  careerXp,
  busy,
  note,
  onNoteChange,
  onRevise,
  onReviewAndApprove,
  verifyChatBusy = false,
  acceptReady,
  verifyError,
}: ReviewProofCardProps) {
  const verifier = trimmedTextOf(task.metadata?.verify)
  const checks = [
    proof ? 'Names a command, file, or receipt' : 'No proof attached',
    verifier ? `Verifier passes: ${withShortIds(verifier)}` : 'Has a repeatable check',
    'Matches the goal',
  ]
  return (
    <section className="tasks-proof-card" data-task-verify="true">
      <header>
        <h3>Review proof</h3>
        {typeof careerXp?.totalXp === 'number' && (
          <small>
            Lifetime XP <b>{careerXp.totalXp}</b>
          </small>
        )}
      </header>
      <h4>Proof claim</h4>
      <p className="tasks-text">{withShortIds(proof) || 'No proof attached yet.'}</p>
      <h4>Checklist</h4>
      <ul>
        {checks.map(check => (
          <li key={check}>
            <span aria-hidden="true">○</span> {check}
          </li>
        ))}
      </ul>
      <p
        className="tasks-proof-gate"
        role="status"
        data-task-verify-gate={acceptReady ? 'fresh' : 'required'}
      >
        {acceptReady ? 'Review ready' : 'Review needed'}
      </p>
      {verifyError && (
        <p data-state="error" data-task-verify-error="true">
          {withShortIds(verifyError)}
        </p>
      )}
      <div className="tasks-buttons">
        <Button
          look="primary"
          disabled={busy || verifyChatBusy || (acceptReady && !proof)}
          title={acceptReady ? (proof ? 'Accept verified proof' : 'No proof yet') : 'Review first'}
          onClick={onReviewAndApprove}
        >
          {verifyChatBusy ? 'Starting review' : 'Review and approve'}
        </Button>
        <Button disabled={busy || !note.trim()} onClick={onRevise}>
          Revise
        </Button>
      </div>
      <TextField
        label="Revision note"
        hidesLabel
        placeholder="What's missing?"
        value={note}
        onChange={({ target }) => onNoteChange(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && !busy && note.trim() && onRevise()}
      />
    </section>
  )
}
