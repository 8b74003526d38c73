/** Determined before any engine runs: the main to build on, the verifier, and the baseline. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { recordOf, trimmedTextOf } from '../../../base/json/fields'
import { readJsonStrict } from '../../../projects/ownFiles'
import { gitIn, runGit } from '../commands'
import type { Fleet } from '../fleet'
import { GATE_PATH, type Job, regressionPathOf } from '../job'
import type { ProblemVerifier, RemoteMain } from './attempt'

const NO_REMOTE_MAIN = 'Automatic fixes require a configured origin main or master branch.'

export function captureRemoteMain(repository: string): RemoteMain {
  const git = gitIn(repository)
  const knows = (...question: string[]) => runGit(repository, question).status === 0
  if (!knows('remote', 'get-url', 'origin')) throw new Error(NO_REMOTE_MAIN)
  git('Read the current remote main', 'fetch', 'origin')
  const question = ['symbolic-ref', '--quiet', 'refs/remotes/origin/HEAD']
  // Only a cloned repository knows its remote's default branch from the start.
  if (!knows(...question))
    git('Resolve the protected remote branch', 'remote', 'set-head', 'origin', '--auto')
  const head = git('Resolve the protected remote branch', ...question)
  const [, ref, branch] = /^refs\/remotes\/(origin\/(main|master))$/.exec(head) ?? []
  if (!ref || !branch) throw new Error(NO_REMOTE_MAIN)
  return { ref, branch, base: git('Capture main before building', 'rev-parse', `${ref}^{commit}`) }
}

export async function resolveProblemVerifier({ target, projectPath, runId }: Job): Promise<ProblemVerifier> {
  if (target === 'desktop') {
    const gateFile = join(projectPath, GATE_PATH)
    if (!existsSync(gateFile))
      throw new Error('The desktop source needs the trusted problem verifier before a fix can start.')
    const regression = regressionPathOf(runId)
    return { command: `node ${GATE_PATH} ${regression}`, regression, gate: readFileSync(gateFile, 'utf8') }
  }

  const configuration = await readJsonStrict(join(projectPath, '.nuvro/native-problem-loop.json'))
  if (!configuration.ok) throw new Error(configuration.error)
  if (!configuration.missing) {
    const command = trimmedTextOf(recordOf(configuration.json).verifier)
    if (!command) throw new Error('The project fix configuration needs a verifier.')
    return { command }
  }
  const manifest = await readJsonStrict(join(projectPath, 'package.json'))
  if (recordOf(recordOf(manifest.ok && manifest.json).scripts).test) return { command: 'npm test' }
  throw new Error(
    'This project needs a real test command in .nuvro/native-problem-loop.json or package.json before automatic fixes can land.',
  )
}

/** Clones the base into an empty folder, and returns the clone. */
export async function prepareBaseline(folder: string, repository: string, base: string, fleet: Fleet) {
  const [source, quarantine] = [join(folder, 'source'), join(folder, 'quarantine.git')]
  const [beside, git] = [gitIn(folder), gitIn(source)]
  beside(
    'Prepare the isolated baseline',
    'clone',
    '--no-local',
    '--quiet',
    '--no-checkout',
    repository,
    source,
  )
  // The remote main may be newer than all branches in the clone.
  git('Import the captured main commit into the baseline', 'fetch', '--no-tags', repository, base)
  git('Load the original baseline source', 'checkout', '--quiet', '--detach', base)
  beside('Prepare the baseline quarantine', 'init', '--bare', '--quiet', quarantine)
  git('Seal baseline publication away from the source checkout', 'remote', 'set-url', 'origin', quarantine)
  if (existsSync(join(repository, 'node_modules')))
    await fleet.seedTrustedReviewDependencies({ worktreePath: source, sourceRoot: repository })
  return source
}
