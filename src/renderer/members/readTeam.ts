import { deskKeyFor } from '../chat/model/deskKey'
import type { Workbench } from '../frame'
import { teamPanelOf } from '../teamHub/state/teamPanel'

const DESKS_READ_AHEAD = 12

/** What a screen of the team needs when it is shown. A row tells what was said last once its desk is read. */
export async function readTeam(workbench: Workbench, projectId: string): Promise<void> {
  const { chats } = workbench
  await reloadRoster(workbench, projectId)
  const desks = chats.state
    .getState()
    .threadsByProject[projectId]?.filter(
      ({ id, archivedAt }) => id.startsWith(deskKeyFor(projectId, '')) && !archivedAt,
    )
  for (const { id } of desks?.slice(0, DESKS_READ_AHEAD) ?? [])
    await chats.loadThreadIntoWindow(projectId, id)
}

export function reloadRoster(workbench: Workbench, projectId: string) {
  const panel = teamPanelOf(workbench)
  return Promise.all([panel.reloadProjectTeam(projectId), panel.reloadTaskProjection(projectId)])
}
