/** A person's first turns shouldn't fail for want of a program that they have never heard of. */
import type { Backend } from '../../types'
import type { OutgoingMessage } from '../chat/model'
import { canStepIn, cloudEngineOptions, engineOptions } from '../engines'
import type { Workbench } from '../frame'

export const wantedEngine = ({ chats, engines }: Workbench, { threadId, options }: OutgoingMessage) =>
  options.targetBackend ??
  chats.state.getState().backendByThread[threadId] ??
  engines.state.getState().defaults.backend

/** The engine that the message asks for or, where this computer lacks it, one that is ready. The cloud has the last word. */
export function answeringEngine(workbench: Workbench, message: OutgoingMessage): Backend {
  const { readiness, cloud } = workbench.engines.state.getState()
  const wanted = wantedEngine(workbench, message)
  const tiers = cloudEngineOptions(cloud)
  const offered = [...engineOptions(readiness), ...tiers]
  if (offered.find(({ id }) => id === wanted)?.ready !== false) return wanted
  return (offered.find(canStepIn) ?? tiers[0])?.id ?? wanted
}

/** The chat goes on with it, and the next ones begin with it. */
export async function settleOnEngine(
  { chats, engines }: Workbench,
  { projectId, threadId }: OutgoingMessage,
  backend: Backend,
): Promise<void> {
  engines.setDefaults({ backend })
  if (threadId) await chats.saveEngineChoice(projectId, threadId, { backend })
}
