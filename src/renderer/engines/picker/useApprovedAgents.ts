import { useState } from 'react'
import { approvedAgentsOf } from '../../../lib/engines/acp/gates/approvedAgents'
import { useWorkbench } from '../../frame'
import type { EngineOption } from '../enginePickerGroups'

/** The agents of the registry that a project has approved. Few have any, so nothing is read until `look` is called. */
export function useApprovedAgents(projectPath: string | undefined) {
  const { bridge } = useWorkbench()
  const [found, setFound] = useState<{ projectPath?: string; agents: EngineOption[] }>({ agents: [] })

  async function look(): Promise<void> {
    // A failure hides only these agents.
    const status = await bridge.getAcpConnectionStatus(projectPath).catch(() => undefined)
    const agents = approvedAgentsOf(status?.productExposure).map(
      ({ id, label }): EngineOption => ({
        id: `acp-registry:${id.replace(/^registry:/, '')}`,
        label,
        ready: true,
      }),
    )
    setFound({ projectPath, agents })
  }

  return { agents: found.projectPath === projectPath ? found.agents : [], look }
}
