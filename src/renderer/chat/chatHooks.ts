/** What the chat itself adds to its turns: commands, the prompt, going on after a failure, and the project's logs. */
import type { GoalProvider } from '../../types'
import type { Workbench } from '../frame'
import { windowStorage } from '../windowStorage'
import { handOverTurn, resumeTurn } from './commands/handOver'
import { runCommand } from './commands/runCommand'
import { contextPackNote } from './contextPack'
import { loggedTurns } from './loggedTurns'
import type { ChatHooks } from './model'
import type { RunReceiptAction } from './model/neighbours'
import { createPromptWriter } from './prompts/promptWriter'

export function chatHooks(workbench: Workbench): ChatHooks {
  const { bridge, chats, projects } = workbench
  const handOverTo =
    (engine: GoalProvider): RunReceiptAction =>
    about =>
      handOverTurn(workbench, about, engine)

  return {
    takeMessage: message => runCommand(workbench, message),

    noteFor: contextPackNote(workbench),

    writePrompt: createPromptWriter(workbench, windowStorage),

    receiptActions: {
      resume: about => resumeTurn(workbench, about),
      'handoff-claude': handOverTo('claude'),
      'handoff-codex': handOverTo('codex'),
    },

    async turnSaved({ projectId, threadId, context = {}, userText, text, staysOnDevice }) {
      const { teamMember, feature } = context
      const projectPath = projects.find(projectId)?.path
      if (!projectPath || !text.trim() || staysOnDevice) return
      const threadTitle =
        chats.state.getState().threadsByProject[projectId]?.find(({ id }) => id === threadId)?.title ?? ''
      const entry = { projectPath, threadId, threadTitle, userText, assistantText: text, teamMember, feature }
      await Promise.all([
        teamMember && bridge.appendProjectNuvroLog({ ...entry, type: 'team', slug: teamMember }),
        feature && bridge.appendProjectNuvroLog({ ...entry, type: 'feature', slug: feature }),
      ])
      if (teamMember || feature) loggedTurns.setState(count => count + 1)
    },
  }
}
