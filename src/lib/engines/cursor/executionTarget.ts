/** Where a turn runs, and which backend serves it. */
import type { CursorWorkspaceExecutionTarget } from '../../../types'
import { DEFAULT_BACKEND_URL } from '../../application/settings'
import { isLocalBackendUrl } from '../../backend/backendUrl'
import { trimmedTextOf } from '../../base/json/fields'

const CURSOR_WORKSPACE_EXECUTION_TARGETS = ['local_desktop', 'cloud_workspace', 'cloud_scratch'] as const

export function normalizeCursorWorkspaceExecutionTarget(
  requested: unknown,
  { workspaceKind, cwd }: { workspaceKind?: string; cwd?: string },
): CursorWorkspaceExecutionTarget {
  const named = CURSOR_WORKSPACE_EXECUTION_TARGETS.find(target => target === trimmedTextOf(requested))
  if (named) return named
  if (workspaceKind === 'cloud') return 'cloud_workspace'
  return cwd ? 'local_desktop' : 'cloud_scratch'
}

/** A developer's own backend serves Cursor runs only when the setting names it. */
export const cursorBackendUrl = (env: NodeJS.ProcessEnv, configured: string): string =>
  env.TARQUEN_CURSOR_BACKEND_URL ||
  (configured && !isLocalBackendUrl(configured) ? configured : DEFAULT_BACKEND_URL)
