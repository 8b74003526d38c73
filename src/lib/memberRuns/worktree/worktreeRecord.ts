import type { Cleanup } from './cleanUpWorktree'
import type { Inspection } from './inspectWorktree'
import type { Isolation } from './prepareWorktree'

/** A receipt's `execution_worktree`, with every field in place. The next tick and the member's status read it back. */
export const executionWorktreeRecord = (
  isolation: Isolation,
  inspection: Inspection | null = null,
  cleanup: Cleanup | null = null,
) => ({
  isolated: isolation.ok,
  code: isolation.ok ? null : isolation.code,
  path: isolation.path ?? null,
  branch: isolation.branch ?? null,
  base: isolation.base ?? null,
  base_head: isolation.base_head ?? null,
  base_source: isolation.base_source ?? null,
  remote: isolation.remote ?? null,
  fetch: isolation.fetch ?? null,
  created: isolation.created ?? false,
  reused: isolation.reused ?? false,
  resumed_branch: isolation.resumed_branch ?? false,
  source_root: isolation.source_root ?? null,
  operator_state_synced: isolation.operator_state_synced ?? [],
  error: isolation.ok ? null : isolation.error,
  inspection,
  cleanup,
})
