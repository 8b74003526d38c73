/** Whether a mission's turn left anything behind. The tool says only that it ran. */
import { recordOf } from '../../../base/json/fields'
import { createGit } from '../../../base/process/git'
import { taskEvidenceDigest } from '../../../memberRuns/alwaysOn/evidence'
import { readJsonFileAsync } from '../../../projects/ownFiles'
import { taskProjectionPath } from '../../../tasks/projection/taskProjection'

/** Without receipts, notes and state: every run changes those. */
const WORK = [
  '--',
  '.',
  ...['.nuvro', 'nuvro/runs', 'nuvro/logs', 'nuvro/team'].map(path => `:(exclude)${path}`),
]

/** Call it before the turn, and what it answers afterwards. Where git can't tell, the turn counts as work. */
export async function watchForWork(
  projectPath: string,
  member: string | undefined,
  env: NodeJS.ProcessEnv,
): Promise<() => Promise<boolean>> {
  const { runGit } = createGit(() => env)

  /** What isn't committed, and how the member's tasks stand. */
  async function standing(): Promise<string | null> {
    const [files, changes, projection] = await Promise.all([
      runGit(projectPath, ['status', '--porcelain', ...WORK]),
      runGit(projectPath, ['diff', 'HEAD', '--numstat', ...WORK]),
      readJsonFileAsync(taskProjectionPath(projectPath)),
    ])
    const tasks = taskEvidenceDigest(recordOf(projection).tasks, { member })
    return files.ok ? [files.stdout, changes.stdout, tasks].join('\n') : null
  }

  const before = await standing()
  const heads = await runGit(projectPath, ['rev-list', '--no-walk', '--all'])
  return async () => {
    if (before === null || before !== (await standing())) return true
    const known = heads.stdout.replace(/^(?=.)/gm, '^')
    const isNew = ['rev-list', '--max-count=1', '--all', '--stdin', ...WORK]
    const commits = await runGit(projectPath, isNew, { input: `${known}\n` })
    return !commits.ok || commits.stdout !== ''
  }
}
