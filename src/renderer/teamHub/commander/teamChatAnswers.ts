/** The few lines that are answered without an engine: waking a teammate and, in the team chat, a greeting and who is there. */
import { teamChatGreetingReply } from '../../../lib/teamHub/commander/greetings'
import { commandForm } from '../../../lib/teamHub/commander/text'
import { isPersonDeskSend } from '../../../lib/teamHub/commands/gmRouting'
import type { OutgoingMessage } from '../../chat/model'
import type { Workbench } from '../../frame'
import { nuvroSays, personSays } from '../../onboarding/messages'
import { followGmRoute, mayBeGmRoute } from './gmRoutes'

const GREETINGS: [RegExp, string][] = [
  [/^who(?: are you| is this| am i talking to)?$/, 'who'],
  [/^(?:hello|hi|hey)$/, 'hello'],
  [/^(?:roll call|who(?: is|['’]s) (?:here|on the team))$/, 'roll call'],
]

/** Lines that looked like ours, but are for the engine after all. */
const passedOn = new WeakSet<object>()

export function answerInTeamChat(
  workbench: Workbench,
  message: OutgoingMessage,
): Promise<string> | undefined {
  const { chats, navigation } = workbench
  const { text, attachments, projectId, threadId, options } = message
  const { contextByThread, runningThreads } = chats.state.getState()
  const { mainView } = navigation.state.getState().place
  const teamMember = (contextByThread[threadId] ?? options.nuvroContext)?.teamMember
  const isTyped = attachments.length === 0 && !options.modelText && !options.origin && !passedOn.has(options)
  const path = workbench.projects.find(projectId)?.path
  // Except at a desk, only a project with a folder has a team.
  if (!isTyped || runningThreads.has(threadId) || !(path || isPersonDeskSend({ teamMember, mainView })))
    return

  const greeting = mainView === 'teamChat' && GREETINGS.find(([form]) => form.test(commandForm(text)))?.[1]
  return greeting || mayBeGmRoute(text, teamMember) ? answer() : undefined

  async function answer(): Promise<string> {
    const reply = greeting
      ? teamChatGreetingReply(
          path ? await workbench.bridge.listProjectTeam(path, true) : [],
          teamMember,
          greeting,
        )
      : await followGmRoute(workbench, projectId, text, teamMember)
    if (!reply) {
      const unchanged = { ...options }
      passedOn.add(unchanged)
      return chats.send(text, [], projectId, threadId, unchanged)
    }
    // If the line opened another view, the chat needs no reply.
    if (navigation.state.getState().place.mainView === 'teamHub' && mainView !== 'teamHub') return reply
    const said = [personSays(text), nuvroSays(reply)]
    if (threadId) await chats.editMessages(projectId, threadId, known => [...known, ...said])
    else chats.newThread(projectId, options.nuvroContext, said)
    return reply
  }
}
