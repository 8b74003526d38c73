/** Pushes exactly the reviewed commit, and only while the remote main is still the base. */
import { type ArtifactTexts, MANIFEST_FILE, readCandidate, SCHEMA_FILE } from '../../../apps/local/artifact'
import { createLocalCatalog } from '../../../apps/local/localCatalog'
import { messageOf } from '../../../base/errors'
import { FULL_STATUS, gitIn, requireSuccess, runGit } from '../commands'
import type { Attempt } from './attempt'
import type { Candidate } from './candidate'
import { appFolderOf, hasTrustedGate, runSealed } from './verification'

/** A failure after the push has started: main may contain the commit. */
export class LandingFailure extends Error {
  constructor(cause: unknown) {
    super(`Landing could not be fully confirmed. Check main before retrying. ${messageOf(cause)}`, { cause })
  }
}

export async function land(attempt: Attempt, candidate: Candidate): Promise<void> {
  const { job, baseline, verifier, checkStop } = attempt
  const { commit, worktree } = candidate
  function assertUnchanged() {
    assertCandidate(attempt, candidate)
    assertMain(attempt)
  }

  assertUnchanged()
  if (baseline) {
    const git = gitIn(baseline)
    git('Copy the reviewed objects into the isolated recheck', 'fetch', job.projectPath, commit)
    git('Prepare a fresh isolated candidate recheck', 'reset', '--hard', commit)
    const check = runSealed(attempt, verifier.command, baseline)
    requireSuccess(check, 'Rerun the reviewed candidate checks inside the sealed clone')
  }
  assertUnchanged()
  attempt.report({ stage: 'landing', commit, message: 'Publishing the exact reviewed commit to main.' })
  checkStop()
  const app = job.kind === 'app' && (await readCandidate(worktree, job.appSlug ?? ''))
  assertUnchanged()
  checkStop()

  try {
    publish(attempt, candidate)
    if (app) await installApp(attempt, candidate, app)
  } catch (error) {
    throw new LandingFailure(error)
  }
}

function assertCandidate(attempt: Attempt, { commit, tree, worktree }: Candidate): void {
  const { base } = attempt.main
  const { regression } = attempt.verifier
  const git = gitIn(worktree)
  attempt.checkStop()
  if (
    git('Read the candidate', 'rev-parse', 'HEAD') !== commit ||
    git('Read candidate tree', 'rev-parse', 'HEAD^{tree}') !== tree
  )
    throw new Error('The candidate changed after independent review.')
  if (git('Read candidate cleanliness', ...FULL_STATUS))
    throw new Error('The verified candidate is no longer clean.')
  if (git('Read original reviewed source tree', 'rev-parse', `${commit}^{tree}`) !== tree)
    throw new Error('The original reviewed source tree changed.')
  git('Require a forward-only candidate', 'merge-base', '--is-ancestor', base, commit)
  if (!hasTrustedGate(attempt, worktree)) throw new Error('The verification gate changed before landing.')
  if (
    regression &&
    git('Inspect the bug regression', 'diff', '--name-only', base, commit, '--', regression) !== regression
  )
    throw new Error('The fix did not add its assigned bug regression.')
}

function assertMain({ job, main: { ref, branch, base } }: Attempt): void {
  const git = gitIn(job.projectPath)
  git('Refresh main before landing', 'fetch', 'origin', branch)
  if (git('Check main freshness', 'rev-parse', `${ref}^{commit}`) !== base)
    throw new Error('Main changed during this fix. The candidate needs fresh verification and review.')
}

/** Can only be a fast-forward, as the commit descends from the base. */
function publish({ main: { ref, branch, base } }: Attempt, { commit, worktree }: Candidate): void {
  const git = gitIn(worktree)
  const [lease, update] = [
    `--force-with-lease=refs/heads/${branch}:${base}`,
    `${commit}:refs/heads/${branch}`,
  ]
  git('Compare-and-swap the forward-only main update', 'push', lease, 'origin', update)
  git('Verify publication on the remote', 'fetch', 'origin', branch)
  git('Verify remote main contains the reviewed commit', 'merge-base', '--is-ancestor', commit, ref)
}

async function installApp({ job }: Attempt, { commit, worktree }: Candidate, texts: ArtifactTexts) {
  const { catalogRoot, catalogProjectPath: projectPath, appSlug: slug, runId } = job
  for (const [name, text] of Object.entries({
    [MANIFEST_FILE]: texts.manifest,
    [SCHEMA_FILE]: texts.schema,
  })) {
    const { status, stdout } = runGit(worktree, ['show', `${commit}:${appFolderOf(job)}/${name}`])
    if (status !== 0 || stdout !== text) throw new Error('The app artifact differs from the reviewed commit.')
  }
  if (!catalogRoot || !projectPath || !slug)
    throw new Error('The build names no catalog to install the app in.')
  await createLocalCatalog(catalogRoot).install({ projectPath, slug, runId, commit, ...texts })
}
