/** What the bridge does to a project, joined to the application's tasks and member runs. */
import type { Result } from '../../../types'
import type { Fields } from '../../base/json/fields'
import type { SavedJob } from '../service/day/dayState'
import { ambientJobReceipt, type EvidenceNeeds } from './evidence'
import { delegateAmbientJob } from './handoff'
import { createJobLauncher, type LaunchNeeds } from './launch'
import { ambientJobMembers } from './members'

export interface JobOperationsNeeds extends LaunchNeeds, EvidenceNeeds {
  createTaskFromPayload(payload: Fields): Promise<Result & Fields>
}

export type JobOperations = ReturnType<typeof createJobOperations>

export function createJobOperations(needs: JobOperationsNeeds) {
  const { ambientJobOwnerBusy, ambientJobStart } = createJobLauncher(needs)

  function createJobTask(projectPath: string, { title, notes, status, estimateCredits }: SavedJob) {
    const isBlocked = status === 'needs_user'
    const note = [
      notes,
      isBlocked && 'Blocked: needs your yes before delegation.',
      typeof estimateCredits === 'number' && `Estimated credits: ${estimateCredits}`,
    ]
      .filter(Boolean)
      .join('\n')
    const tag = isBlocked ? 'needs-human' : 'ambient'
    return needs.createTaskFromPayload({ projectPath, title, note, tag, actor: 'human' })
  }

  return {
    listJobMembers: ambientJobMembers,
    createJobTask,
    delegateJobTask: (root: string, job: SavedJob) =>
      delegateAmbientJob(root, job, needs.runNuvroTaskCommand),
    jobOwnerBusy: ambientJobOwnerBusy,
    startJobMember: ambientJobStart,
    isJobAtWork: (job: SavedJob) => needs.runs.memberRuns.all().some(({ taskId }) => taskId === job.taskId),
    readJobReceipt: (root: string, job: SavedJob) => ambientJobReceipt(needs, root, job),
  }
}
