/** `/goal …` gives the chat a goal that its engine pursues until it is proved, over as many replies as that takes. */
import type { Backend, GoalProvider } from '../../../types'
import type { SendOptions } from './chatState'

export const GOAL_COMPLETION_CONDITION =
  'Completion condition: satisfy this objective with concrete proof, then stop. Objective:'

/** Only these engines know goals. */
const PROVIDERS: { readonly [Engine in Backend]?: GoalProvider } = {
  codex: 'codex',
  'codex-acp': 'codex',
  claude: 'claude',
  'claude-acp': 'claude',
}

export const goalProviderOf = (backend: Backend): GoalProvider | undefined => PROVIDERS[backend]

/** The objective of a typed goal command. */
export const parseGoalCommand = (text: string): string | undefined =>
  /^\s*\/goal\s+(\S[\s\S]*)$/i.exec(text)?.[1]?.trimEnd()

export function goalSendOptions(
  objective: string,
  provider: GoalProvider,
  action: 'start' | 'replace',
): SendOptions {
  const hiddenPrompt = [
    `${action === 'start' ? 'Set' : 'Replace'} the goal of this chat, and work towards it until it is met.`,
    `${GOAL_COMPLETION_CONDITION} ${objective}`,
  ].join('\n\n')
  return {
    displayText: objective,
    modelText: hiddenPrompt,
    commandCard: { kind: 'codex_goal', action, provider, objective, hiddenPrompt },
  }
}
