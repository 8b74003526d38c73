import { buildMemberPersonaBlock } from '../../../lib/members/personaBlock'
import { buildTeamHubLinkedTaskContext } from '../../../lib/teamHub/linkedTasks/ledger'
import { buildMemberRoomPromptContext, roomIdentity } from '../../../lib/teamHub/memberRoom/promptContext'
import type { TurnFacts } from '../../chat/model/neighbours'
import { paragraphs } from '../../chat/prompts/promptText'
import type { PromptFacts } from '../../chat/prompts/turnPrompt'
import type { Projects } from '../../projects/projects'
import type { RoomNeeds } from '../../tasks/linkedTasks/room'

/** Who answers in a member's chat, read anew for every turn: its mission and its loop change between two. */
export async function roomPrompt(
  { bridge, projects }: Pick<RoomNeeds, 'bridge'> & { projects: Pick<Projects, 'find'> },
  { projectId, threadId, context, history, taskContext }: TurnFacts,
): Promise<Pick<PromptFacts, 'member' | 'room'>> {
  const { name: projectName, path: projectPath, kind } = projects.find(projectId) ?? {}
  // The turn is worth more than the member's record.
  const team = projectPath
    ? await bridge.listProjectTeam?.(projectPath, kind !== 'cloud').catch(() => [])
    : []
  const member = team?.find(({ slug }) => slug === context?.teamMember)
  const room = { context, member, messages: history, projectName, projectPath, threadId }
  const identity = roomIdentity(room)
  return {
    member: identity,
    // A task's chat is the member's, but not its room.
    room:
      taskContext || threadId.startsWith('task_')
        ? buildMemberPersonaBlock(identity)
        : paragraphs(buildMemberRoomPromptContext(room), buildTeamHubLinkedTaskContext(context?.linkedTasks)),
  }
}
