import { draftKeyOf } from '../../lib/threads/drafts/draftKey'
import { chatDrafts } from '../chat/composer/drafts/chatDrafts'
import { useWholeWidth, useWorkbench } from '../frame'
import { useRosterRows } from '../members/roster/useRosterRows'
import { DockedTeamChatWorld, type WorldHandoff } from '../teamHub/world/DockedTeamChatWorld'
import { LocalWorld } from './LocalWorld'
import { localWorldOf, type OpenWorld } from './useLocalWorld'

/** The open world, shown instead of a teammate's desk. */
export function TeamChatWorld({ world }: { world: OpenWorld }) {
  const { closeWorld, travelTo } = localWorldOf(useWorkbench())
  useWholeWidth('world', !world.docked)
  return (
    <DockedTeamChatWorld
      World={LocalWorld}
      project={world.project}
      session={world.session}
      draftCache={world.draftCache}
      activityReports={useRosterRows(world.project.id)}
      onClose={closeWorld}
      onTravel={travelTo}
      onHandoff={worldTaskHandoff}
    />
  )
}

/** Adds the request to the teammate's composer, behind any text there: only the person sends it. */
function worldTaskHandoff(handoff: WorldHandoff | null): void {
  if (!handoff?.text) return
  const { projectId, member, thread, text } = handoff
  const key = draftKeyOf(projectId, thread)
  const draft = chatDrafts.read(key)
  if (draft.text.includes(text)) return
  chatDrafts.write(key, {
    ...draft,
    text: [draft.text, text].filter(Boolean).join('\n\n'),
    teamMember: member,
  })
}
