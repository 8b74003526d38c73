import type { Bridge } from '../../../../bridge/page'
import { CANNOT_HAND_OFF, PLANS_ONLY } from '../../../lib/members/handoffLines'
import { buildMemberPersonaBlock } from '../../../lib/members/personaBlock'
import { buildTeamHubLinkedTaskContext } from '../../../lib/teamHub/linkedTasks/ledger'
import { memberRoomParts, ROOM_MEMORY, roomIdentity } from '../../../lib/teamHub/memberRoom/promptContext'
import type { Backend } from '../../../types'
import type { TurnFacts } from '../../chat/model/neighbours'
import { paragraphs } from '../../chat/prompts/promptText'
import type { PromptFacts } from '../../chat/prompts/turnPrompt'
import { cloudEngineLabel } from '../../engines/engineNames'
import type { Projects } from '../../projects/projects'

/** Who answers in a member's chat, read anew for every turn: its mission and its loop change between two. */
export async function roomPrompt(
  { bridge, projects }: { bridge: Pick<Bridge, 'listProjectTeam'>; projects: Pick<Projects, 'find'> },
  { projectId, threadId, context, history, taskContext, planMode }: TurnFacts,
  { backend, session }: Pick<PromptFacts, 'backend' | 'session'>,
): Promise<Pick<PromptFacts, 'member' | 'room'>> {
  const { name: projectName, path: projectPath, kind } = projects.find(projectId) ?? {}
  // The turn also works without the record.
  const team = projectPath ? await bridge.listProjectTeam(projectPath, kind !== 'cloud').catch(() => []) : []
  const member = team.find(({ slug }) => slug === context?.teamMember)
  const cannotDelegate = planMode ? PLANS_ONLY : hasOurTools(backend) ? '' : CANNOT_HAND_OFF
  const room = { context, member, messages: history, projectName, projectPath, threadId, cannotDelegate }
  const identity = roomIdentity(room)
  // A task's chat isn't the member's room.
  if (taskContext || threadId.startsWith('task_')) {
    const text = paragraphs(buildMemberPersonaBlock(identity), cannotDelegate)
    return { member: identity, room: [{ about: 'member', text }] }
  }
  const parts = { ...memberRoomParts(room), tasks: buildTeamHubLinkedTaskContext(context?.linkedTasks) }
  return {
    member: identity,
    room: Object.entries(parts)
      .map(([about, text]) => ({ about, text }))
      .filter(({ about }) => !session || about !== ROOM_MEMORY),
  }
}

/** Other engines have no shell on this computer, or take no tools. */
const hasOurTools = (backend: Backend): boolean =>
  Boolean(cloudEngineLabel(backend)) ||
  backend.startsWith('acp-registry:') ||
  ['claude', 'claude-acp', 'codex', 'codex-acp', 'antigravity', 'devin'].includes(backend)
