import type { StepRun } from './frame/step'

/** Asks the backend's origin for master's commit, without fetching it. */
export async function readBackendMaster(run: StepRun, backendRoot: string) {
  const record = await run.command(
    ['git', '-C', backendRoot, 'ls-remote', 'origin', 'refs/heads/master'],
    60_000,
  )
  return { record, sha: (record.ok && record.stdout.split(/\s+/)[0]) || null }
}
