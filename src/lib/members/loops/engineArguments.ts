import type { MemberBrains } from '../brain/memberBrains'

export type EngineChoosers = Pick<MemberBrains, 'resolveMemberBrain' | 'resolveMemberModel'>

/** The engine and model that were asked for, else the member's own, as the tool and the operate script take them. */
export async function engineArguments(
  brains: EngineChoosers,
  root: string,
  slug: string,
  asked: { agent?: unknown; model?: unknown },
): Promise<string[]> {
  const agent = await brains.resolveMemberBrain(asked.agent, root, slug)
  const model = await brains.resolveMemberModel(asked.model, root, slug)
  return ['--agent', agent, ...(model ? ['--model', model] : [])]
}
