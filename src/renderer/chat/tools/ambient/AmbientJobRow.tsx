import type { ReactNode } from 'react'
import type { AmbientJob } from '../../../../types'
import { Button } from '../../../ui'
import type { JobApproval } from './jobApproval'
import { jobLine } from './jobLine'

interface AmbientJobRowProps {
  job: AmbientJob
  approval: JobApproval
  /** Missing on a card that only looks back. */
  onApprove?: (jobId: string) => void
  onOpenTask?: (taskId: string, title: string) => void
  /** Where the person judges the job. */
  children?: ReactNode
}

export function AmbientJobRow({ job, approval, onApprove, onOpenTask, children }: AmbientJobRowProps) {
  const { id, title, taskId, approvalRequired, result, proof, error } = job
  const isApproving = approval.status === 'approving'
  // Once the job is approved it may still wait for its owner, which isn't a failed approval.
  const approvalError = approvalRequired && approval.errors[id]
  return (
    <li data-ambient-job={id}>
      <div>
        <span>{jobLine(job)}</span>
        {taskId && onOpenTask && (
          <Button size="small" onClick={() => onOpenTask(taskId, title)}>
            Task
          </Button>
        )}
        {approvalRequired && taskId && onApprove && (
          <Button
            size="small"
            look="primary"
            data-ambient-approve={id}
            disabled={isApproving}
            onClick={() => onApprove(id)}
          >
            {isApproving && approval.id === id ? 'Approving' : 'Approve'}
          </Button>
        )}
        {children}
      </div>
      {result && <p data-ambient-job-result="true">Result: {result}</p>}
      {proof && <p data-ambient-job-proof="true">Proof: {proof}</p>}
      {error && <p role="alert">{error}</p>}
      {approvalError && <p role="alert">{approvalError}</p>}
    </li>
  )
}
