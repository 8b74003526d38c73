/** Lists the team's loop as running work. When a project leaves the list, its launch agent goes, too. */
import type { Project } from '../../../../types'
import type { RunningThing } from '../../../application/requests/runningWork'
import { refuse } from '../../../base/answers'
import { folderOf } from '../../../projects/projectPaths'
import type { BoundedRuns } from './boundedRuns'
import type { DurationRuns } from './durationRuns'

export interface LoopWorkNeeds {
  durationRuns: DurationRuns
  /** Absent where there is no launchd. */
  launchAgent?: BoundedRuns['launchAgent']
}

const WHAT = 'the team’s loop'

export function createLoopWork({ durationRuns, launchAgent }: LoopWorkNeeds) {
  return async function loopWork(project?: Project): Promise<RunningThing[]> {
    if (!project) return durationRuns.projectsAtWork().map(() => ({ what: WHAT }))
    const root = folderOf(project)
    if (!root) return []
    const [{ running }, hasWokenMembers, agent] = await Promise.all([
      durationRuns.readTeamHubDurationStatus(root),
      durationRuns.hasWokenMembers(root),
      launchAgent?.status(root).catch(() => undefined),
    ])
    const isAtWork = running || hasWokenMembers
    if (!isAtWork && !agent?.installed) return []
    return [
      {
        what: WHAT,
        async end() {
          if (isAtWork) ended(await durationRuns.stopTeamHubDurationRun(root))
          if (agent?.installed) ended(await launchAgent!.remove(root))
        },
      },
    ]
  }
}

function ended(answer: { ok: boolean; error?: unknown } = refuse('')): void {
  if (!answer.ok) throw new Error(String(answer.error || 'The team’s loop could not be stopped.'))
}
