import { cloudEngineLabel } from '../../engines/engineNames'
import type { Workbench } from '../../frame'

/** Whether the chat's engine runs commands on this computer. */
export function hasLocalShell({ chats, engines }: Workbench, threadId: string): boolean {
  const backend =
    chats.state.getState().backendByThread[threadId] ?? engines.state.getState().defaults.backend
  return !cloudEngineLabel(backend) && !['nuvro', 'home', 'muse'].includes(backend)
}
