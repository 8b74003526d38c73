/** The few lines that the team chat answers without an engine: waking a teammate, a greeting, and who is there. */
import { parseNameAfterPrefix, teamChatGreetingReply } from '../../../lib/teamHub/commander/greetings'
import { commandForm } from '../../../lib/teamHub/commander/text'
import {
  buildPersonDeskUnknownMemberReply,
  type GmRoute,
  isPersonDeskSend,
  parseGmCommand,
  resolvePersonDeskGmRoute,
} from '../../../lib/teamHub/commands/gmRouting'
import type { ProjectTeamMember } from '../../../types'
import type { OutgoingMessage } from '../../chat/model'
import type { Workbench } from '../../frame'
import { nuvroSays, personSays } from '../../onboarding/messages'

const GREETINGS: [RegExp, string][] = [
  [/^who(?: are you| is this| am i talking to)?$/, 'who'],
  [/^(?:hello|hi|hey)$/, 'hello'],
  [/^(?:roll call|who(?: is|['’]s) (?:here|on the team))$/, 'roll call'],
]
const WAKE = /^(?:gm|wake up)\b/i

/** Lines that looked like ours, turned out not to be, and are on their way to the engine. */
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
  if (!isTyped || !threadId || runningThreads.has(threadId) || !isPersonDeskSend({ teamMember, mainView }))
    return

  const line = commandForm(text)
  const greeting = mainView === 'teamChat' && GREETINGS.find(([form]) => form.test(line))?.[1]
  const mayWake =
    /^(?:gm|wake(?: up)?)$/.test(line) || parseGmCommand(line, []) || parseNameAfterPrefix(text, WAKE)
  return greeting || mayWake ? answer() : undefined

  async function answer(): Promise<string> {
    const path = workbench.projects.find(projectId)?.path
    const members = path ? await workbench.bridge.listProjectTeam(path, true) : []
    const reply = greeting
      ? teamChatGreetingReply(members, teamMember, greeting)
      : await wake(resolvePersonDeskGmRoute(routeOf(text, members), line, teamMember), members)
    if (!reply) {
      const unchanged = { ...options }
      passedOn.add(unchanged)
      return chats.send(text, [], projectId, threadId, unchanged)
    }
    await chats.editMessages(projectId, threadId, known => [...known, personSays(text), nuvroSays(reply)])
    return reply
  }

  async function wake(route: GmRoute | null, members: ProjectTeamMember[]): Promise<string | undefined> {
    if (route?.kind === 'unknown-member') return buildPersonDeskUnknownMemberReply(route.token, members)
    const member = route?.kind === 'wake' && members.find(({ slug }) => slug.toLowerCase() === route.slug)
    if (!member) return undefined
    const { memberActionsOf } = await import('../state/memberActions')
    const { ok, error } = await memberActionsOf(workbench).wakeMember(`member:${projectId}:${member.slug}`)
    return ok ? `${member.name} is waking.` : error || `Could not wake ${member.name}.`
  }
}

/** By the slug, or by the name that the team shows. */
function routeOf(text: string, members: ProjectTeamMember[]): GmRoute | null {
  const called = parseNameAfterPrefix(text, WAKE)?.toLowerCase()
  const member = members.find(({ slug, name }) =>
    [slug.toLowerCase(), name.toLowerCase()].includes(called ?? '\n'),
  )
  if (member) return { kind: 'wake', slug: member.slug.toLowerCase() }
  return parseGmCommand(
    commandForm(text),
    members.map(({ slug }) => slug),
  )
}
