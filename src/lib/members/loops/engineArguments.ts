import type { MemberBrainConfig } from '../../../types'
import type { MemberBrains } from '../brain/memberBrains'
import { autonomousBrainForEngine, normalizeMemberBrain } from '../brain/memberEngines'

export interface EngineChoosers
  extends Pick<MemberBrains, 'savedChoice' | 'resolveMemberBrain' | 'resolveMemberModel'> {
  memberChatChoice: (root: string, slug: string) => Promise<MemberBrainConfig | null>
}

/**
 * The engine and model that were asked for, else the member's saved ones, else those that its chat shows, as the tool
 * and the operate script take them.
 */
export async function engineArguments(
  brains: EngineChoosers,
  root: string,
  slug: string,
  asked: { agent?: unknown; model?: unknown },
): Promise<string[]> {
  const isChosen = normalizeMemberBrain(asked.agent) ?? (await brains.savedChoice(root, slug))
  const shown = isChosen ? null : await brains.memberChatChoice(root, slug)
  const agent = shown
    ? autonomousBrainForEngine(shown.engine)
    : await brains.resolveMemberBrain(asked.agent, root, slug)
  const model = await brains.resolveMemberModel(asked.model ?? shown?.model, root, slug)
  return ['--agent', agent, ...(model ? ['--model', model] : [])]
}
