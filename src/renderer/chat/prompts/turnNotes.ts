/** For areas that tell an engine of something beside the chat, in their `surroundPrompt`. */
import { cloudEngineLabel } from '../../engines/engineNames'
import type { Workbench } from '../../frame'
import { SEPARATOR } from './promptText'

/** An engine knows its own slash commands only at the start of a prompt, so these get no note. */
export async function withTurnNote(prompt: string, write: () => Promise<string>): Promise<string> {
  const note = prompt.startsWith('/') ? '' : await write()
  return note ? note + SEPARATOR + prompt : prompt
}

/** Whether the chat's engine runs commands on this computer. */
export function hasLocalShell({ chats, engines }: Workbench, threadId: string): boolean {
  const backend =
    chats.state.getState().backendByThread[threadId] ?? engines.state.getState().defaults.backend
  return !cloudEngineLabel(backend) && !['nuvro', 'home', 'muse'].includes(backend)
}
