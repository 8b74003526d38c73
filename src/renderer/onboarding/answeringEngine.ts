/** A person's first turns shouldn't fail for want of a program that they have never heard of. */
import type { Backend } from '../../types'
import { isSignedIn } from '../account/account'
import { accountOf } from '../account/accountOf'
import type { OutgoingMessage } from '../chat/model'
import { canStepIn, cloudEngineOptions, engineOptions } from '../engines'
import { isCloudEngine } from '../engines/enginePickerGroups'
import type { Workbench } from '../frame'
import { windowStorage } from '../windowStorage'
import { readQueuedTalkFirstMessage } from './signInQueue/queuedMessage'

/** Set while new chats begin in the cloud only because this computer had no engine. */
const IN_CLOUD_FOR_NOW = 'tarquen:in-cloud-for-now:v1'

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

/** Uses the engine from now on, in this chat and in new ones. */
export async function settleOnEngine(
  { chats, engines }: Workbench,
  { projectId, threadId }: OutgoingMessage,
  backend: Backend,
): Promise<void> {
  if (isCloudEngine({ id: backend })) windowStorage.write(IN_CLOUD_FOR_NOW, 'yes')
  engines.setDefaults({ backend })
  if (threadId) await chats.saveEngineChoice(projectId, threadId, { backend })
}

/** Switches to an engine that the person installs instead of signing in. */
export function followNewEngine(workbench: Workbench): void {
  const { chats, engines } = workbench
  const account = accountOf(workbench)
  function look(): void {
    const { config } = account.state.getState()
    if (!config || !windowStorage.read(IN_CLOUD_FOR_NOW)) return
    const { readiness, defaults } = engines.state.getState()
    const local = engineOptions(readiness).find(canStepIn)
    if (!local && !isSignedIn(config)) return
    windowStorage.remove(IN_CLOUD_FOR_NOW)
    if (!local || isSignedIn(config)) return
    if (isCloudEngine({ id: defaults.backend })) engines.setDefaults({ backend: local.id })
    // The chat that has asked them for an account goes on with it, too.
    const waiting = readQueuedTalkFirstMessage(windowStorage)
    if (waiting) void chats.saveEngineChoice(waiting.projectId, waiting.threadId, { backend: local.id })
  }
  engines.state.subscribe(look)
  account.state.subscribe(({ config }, before) => {
    look()
    // The configuration is read anew when the person comes back to the window, perhaps from an installation.
    const tellsOfEngine = config !== before.config && engineOptions(config?.cli).some(canStepIn)
    if (tellsOfEngine && windowStorage.read(IN_CLOUD_FOR_NOW)) void engines.refreshReadiness()
  })
}
