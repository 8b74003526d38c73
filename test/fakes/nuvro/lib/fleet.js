/**
 * Stands in for the tool's fleet, with real git and real processes, but seals nothing: it drops the `sandbox-exec` prefix
 * and runs what follows. Codex builds through the registered adapter, any other engine right here.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { buildFix } from '../../fixWork.js'

let retryPatch = null
let adapter = ''

export function registerTrustedNativeRetryPatch(patch) {
  retryPatch = patch
}

export function registerTrustedNativeCodexAdapter(file) {
  adapter = readFileSync(file, 'utf8')
}

export function seedTrustedReviewDependencies({ worktreePath, sourceRoot }) {
  symlinkSync(join(sourceRoot, 'node_modules'), join(worktreePath, 'node_modules'))
}

export function defaultTrustedVerifyRunner(command, cwd) {
  const [program, ...args] = command.split(' ')
  const { status, stdout, stderr } = spawnSync(program, args, { cwd, encoding: 'utf8' })
  return { status, stdout, stderr }
}

export const reviewOnlyEngineEnvironment = () => ({
  ...process.env,
  NUVRO_ONE_LAP_SANDBOX_PROFILE: '(version 1)(deny default)',
  NUVRO_ONE_LAP_LIFECYCLE_WRAPPER: '/usr/bin/env',
  NUVRO_ONE_LAP_RUNTIME_DIR: mkdtempSync(join(tmpdir(), 'nuvro-runtime-')),
  NUVRO_ONE_LAP_CONTROL_DIR: mkdtempSync(join(tmpdir(), 'nuvro-control-')),
})

export const runInReapedProcessGroup = (_sandbox, [, , program, ...args], options) =>
  spawnSync(program, args, options)

export async function runDispatchFlight(options) {
  const { root, taskIds, engine, checkoutBase, verifierCommand, validatorEngines, validatorModels } = options
  const [task] = taskIds
  const [reviewer] = validatorEngines
  const requiresIndependentValidator = options.reviewOnly
  if (requiresIndependentValidator && (reviewer === engine || !validatorModels[reviewer]))
    throw new Error('no independent validator')
  if (basename(git(root, 'remote', 'get-url', 'origin')) !== 'origin.git')
    throw new Error('The stand-in builds only in repositories that were made for it.')

  const base = git(root, 'rev-parse', checkoutBase)
  const { lap, worktree } = sealedCheckout(root, checkoutBase, base)
  const built = await build(options, lap, worktree)
  const [commit, tree] = git(worktree, 'rev-parse', 'HEAD', 'HEAD^{tree}').split('\n')
  const identity = { candidate_commit: commit, candidate_tree: tree }
  const row = { task, engine, worktree, master_before: base, change: { base, head: commit } }

  function finish(outcome) {
    const receipt = {
      root,
      engine,
      tasks: taskIds,
      review_only: options.reviewOnly,
      context: options.receiptContext,
      status: outcome.paused ? 'failed' : 'done',
      results: [{ task, engine, exitCode: built.status, output: built.stdout, ...identity }],
      paused: [],
      ready: [],
      ...outcome,
    }
    mkdirSync(join(root, 'nuvro/runs'), { recursive: true })
    writeFileSync(join(root, `nuvro/runs/dispatch-${basename(lap)}.json`), JSON.stringify(receipt))
    return receipt
  }
  const pause = (stage, detail) => finish({ paused: [{ ...row, stage, detail }] })

  if (built.status !== 0) return pause('build', built.stderr)
  const check = options.verifier(verifierCommand, worktree)
  row.verifier_result = {
    passed: check.status === 0,
    status: check.status,
    command: verifierCommand,
    ...identity,
  }
  if (check.status !== 0) return pause('verification_failed', check.stderr || check.stdout)

  const entry = { engine: reviewer, worktreePath: worktree, task: { title: task } }
  const review = (await options.validatorDispatcher?.(entry)) ?? {
    exitCode: 0,
    stdout: 'SIGNOFF: looks right',
  }
  if (review.exitCode !== 0) return pause('validation_failed', review.stderr)
  const passed = /^SIGNOFF/im.test(review.stdout)
  row.validator_result = {
    passed,
    verdict: passed ? 'signoff' : 'reject',
    output: review.stdout,
    independent: true,
    engine: reviewer,
    executor_engine: engine,
    worktree_unchanged: true,
  }
  if (!passed) return pause('validation_rejected', review.stdout)

  git(root, 'fetch', 'origin')
  row.master_after = git(root, 'rev-parse', checkoutBase)
  if (row.master_after !== base) return pause('master_changed', 'main moved during the flight')

  const [landing, proof_ref] = [join(lap, 'landing'), `refs/nuvro/proofs/${basename(lap)}`]
  git(root, 'fetch', worktree, `HEAD:${proof_ref}`)
  git(root, 'worktree', 'add', '-b', basename(lap), landing, base)
  git(landing, 'restore', `--source=${commit}`, '.')
  const change = { head: base, proof_tree: tree, source_commit: commit, proof_ref }
  return finish({ ready: [{ ...row, worktree: landing, change }] })
}

function sealedCheckout(root, ref, base) {
  const lap = mkdtempSync(join(tmpdir(), 'nuvro-one-lap-'))
  const [objects, quarantine, worktree] = ['objects.git', 'quarantine.git', 'worktree'].map(name =>
    join(lap, name),
  )
  for (const bare of [objects, quarantine]) git(lap, 'init', '--bare', bare)
  git(objects, 'remote', 'add', 'origin', quarantine)
  git(objects, 'fetch', root, `${base}:refs/remotes/${ref}`)
  git(objects, 'worktree', 'add', '--detach', worktree, base)
  mkdirSync(join(objects, 'info'), { recursive: true })
  writeFileSync(join(objects, 'info/exclude'), 'native-retry.patch\nnode_modules\n')
  if (existsSync(join(root, 'node_modules')))
    seedTrustedReviewDependencies({ worktreePath: worktree, sourceRoot: root })
  if (retryPatch) {
    mkdirSync(join(worktree, '.nuvro'), { recursive: true })
    writeFileSync(join(worktree, '.nuvro/native-retry.patch'), retryPatch)
  }
  return { lap, worktree }
}

async function build({ engine, model, prompt }, lap, cwd) {
  if (engine !== 'codex') return { status: 0, stdout: await buildFix(prompt, cwd) }
  const copy = join(lap, 'adapter.mjs')
  writeFileSync(copy, adapter)
  writeFileSync(join(lap, 'auth.json'), '{}')
  const env = {
    ...process.env,
    CODEX_HOME: lap,
    NUVRO_ONE_LAP_SANDBOX_PROFILE: '(version 1)(deny default)',
    NUVRO_ONE_LAP_RUNTIME_DIR: lap,
    NUVRO_NATIVE_SANDBOX_CANARY: join(lap, 'canary'),
  }
  const args = ['--import', new URL('seal.js', import.meta.url).href, copy, '--model', model, prompt]
  return spawnSync(process.execPath, args, { cwd, env, encoding: 'utf8' })
}

const git = (cwd, ...args) => execFileSync('git', args, { cwd, encoding: 'utf8', stdio: 'pipe' }).trim()
