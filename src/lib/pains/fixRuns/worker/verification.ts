/** The only trusted verification. The fleet calls it after the build, and the reviewer again before its verdict. */
import { copyFileSync, lstatSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { LARGEST_FILE, MANIFEST_FILE, SCHEMA_FILE, validateArtifact } from '../../../apps/local/artifact'
import { localAppPurpose } from '../../../apps/local/purpose'
import { type Captured, FULL_STATUS, gitIn } from '../commands'
import { GATE_PATH, type Job } from '../job'
import { recordNativeCandidateCheckpoint } from '../retry/records'
import type { Verified } from '../review/nativeClaudeReviewer'
import type { Attempt } from './attempt'

const SETUP_FAILURE = /Cannot find module|ERR_MODULE_NOT_FOUND|ENOENT|Operation not permitted|sandbox.*denied/

export const appFolderOf = ({ appSlug }: Job) => `nuvro/apps-pack/apps/${appSlug}`

/** Synchronous, as the fleet may not wait for a promise. */
export function createVerification(attempt: Attempt, taskId: string, priorReview: string) {
  const { job, main, verifier, report } = attempt

  return function verification(command: string, folder: string): Verified {
    attempt.checkStop()
    report({
      stage: 'verifying',
      message: 'Running the bug regression and repository checks on the candidate.',
    })
    if (!hasTrustedGate(attempt, folder))
      throw new Error('The build changed the trusted desktop verification gate.')
    const git = gitIn(folder)
    const commit = git('Read candidate before verification', 'rev-parse', 'HEAD^{commit}')
    const tree = git('Read candidate tree before verification', 'rev-parse', 'HEAD^{tree}')
    if (job.kind === 'app') validateCandidateApp(job, folder)

    const baselineProof = verifier.regression
      ? runOnBaseline(attempt, folder, verifier.regression)
      : undefined
    if (baselineProof?.exitCode === 0)
      return failed(
        'The assigned bug regression also passes on the unchanged baseline. It does not prove this fix.',
      )
    if (SETUP_FAILURE.test(baselineProof?.stderr ?? ''))
      return failed('The baseline regression failed on missing setup or isolation, not the reported bug.')

    const check = runSealed(attempt, command, folder)
    if (check.status !== 0) return check
    if (
      git('Read candidate after verification', 'rev-parse', 'HEAD^{commit}') !== commit ||
      git('Read candidate tree after verification', 'rev-parse', 'HEAD^{tree}') !== tree ||
      git('Check verified candidate cleanliness', ...FULL_STATUS)
    )
      throw new Error('The candidate changed during verification.')
    const { base } = main
    recordNativeCandidateCheckpoint(job, {
      taskId,
      base,
      worktree: folder,
      command,
      commit,
      tree,
      priorReview,
    })
    report({ stage: 'reviewing', message: 'An independent reviewer is checking the exact fix and proof.' })
    if (!baselineProof) return check
    const proven = `Original baseline regression failed (exit ${baselineProof.exitCode}); the same regression passed against this candidate. `
    return { ...check, stdout: proven + check.stdout, baselineProof }
  }
}

/** The only place where a candidate's code runs. */
export function runSealed({ fleet }: Attempt, command: string, folder: string): Captured {
  if (typeof fleet.defaultTrustedVerifyRunner !== 'function')
    throw new Error('The pinned CLI needs its sealed verifier adapter before fixes can run.')
  return fleet.defaultTrustedVerifyRunner(command, folder)
}

export function hasTrustedGate({ verifier: { gate } }: Attempt, folder: string): boolean {
  const file = join(folder, GATE_PATH)
  return gate === undefined || (Boolean(found(file)?.isFile()) && readFileSync(file, 'utf8') === gate)
}

function runOnBaseline(attempt: Attempt, folder: string, regression: string): Verified['baselineProof'] {
  const baseline = attempt.baseline!
  if (!found(join(folder, regression))?.isFile())
    throw new Error('The assigned regression must be a regular file, not a symlink.')
  // The test's last run may have left a link in this place.
  rmSync(join(baseline, regression), { force: true })
  copyFileSync(join(folder, regression), join(baseline, regression))
  const command = `node ${regression}`
  const { status, stdout, stderr } = runSealed(attempt, command, baseline)
  return { commit: attempt.main.base, command, exitCode: status, stdout, stderr }
}

function validateCandidateApp(job: Job, checkout: string): void {
  const folder = join(checkout, appFolderOf(job))
  if (!found(folder)?.isDirectory()) throw new Error('The app directory is missing.')
  function read(name: string) {
    const file = found(join(folder, name))
    if (!file?.isFile() || file.size > LARGEST_FILE) throw new Error('Invalid app artifact.')
    return readFileSync(join(folder, name), 'utf8')
  }
  const { schema } = validateArtifact(read(MANIFEST_FILE), read(SCHEMA_FILE), job.appSlug ?? '')
  if (schema.purpose !== localAppPurpose(job.problem))
    throw new Error('The collection does not match the requested purpose.')
}

const found = (path: string) => lstatSync(path, { throwIfNoEntry: false })
const failed = (stderr: string): Captured => ({ status: 1, stdout: '', stderr })
