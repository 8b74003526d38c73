/** Where a turn may act, as its receipt tells it. */
import { COMPUTER_CONTEXT_SCHEMA } from '../routing/turnRouting'

export function buildNuvro2DesktopComputerContext(turn: {
  requestedLocalComputer: boolean
  canSendLocalWorkspace: boolean
  workDir: string
  backendSource: string
}) {
  const isRequested = turn.requestedLocalComputer
  const without = isRequested ? 'unavailable' : 'not_requested'
  return {
    schema: COMPUTER_CONTEXT_SCHEMA,
    source: 'nuvro-desktop',
    runtime: isRequested ? 'local' : 'cloud',
    folder_is_computer: isRequested,
    workspace_path: isRequested ? turn.workDir : null,
    workspace_path_available: isRequested,
    local_runtime: turn.canSendLocalWorkspace ? 'available' : without,
    backend_source: turn.backendSource,
  }
}

export const buildNuvro2DesktopToolRuntime = ({
  active,
  workDir,
  status,
}: {
  active: boolean
  workDir: string
  status: 'desktop_inventory' | 'runtime_unavailable'
}) => ({
  active,
  mode: 'local_workspace',
  can_use_local_tools: active,
  filesystem_access: active,
  workspace_path: workDir,
  status,
})
