import { useEffect, useState } from 'react'
import { deskThreadsOf } from '../../chat/desks'
import { useWorkbench, type Workbench } from '../../frame'
import { parseActorId } from '../state/actorId'
import { memberActionsOf } from '../state/memberActions'
import { memberRunsOf } from '../state/memberRuns'
import { teamPanelOf } from '../state/teamPanel'
import { type BoardControls, createBoardControls } from './boardControls'

export const focusMember = ({ navigation }: Workbench, actorId: string): void =>
  navigation.go({ memberSlug: parseActorId(actorId).slug }, { leavesTrace: false })

/** The board's controls, with this window as their host. */
export function useBoardControls(): BoardControls {
  const workbench = useWorkbench()
  const [controls] = useState(() => controlsOf(workbench))

  // A press's result is outdated once the member's run begins or ends by itself.
  useEffect(
    () =>
      memberRunsOf(workbench).state.subscribe(({ operating }, before) => {
        if (operating === before.operating) return
        for (const id of before.operating) if (!operating.has(id)) controls.forgetRowAction(id, 'working')
        for (const id of operating)
          if (!before.operating.has(id)) controls.forgetRowAction(id, 'paused', 'failed', 'waiting')
      }),
    [workbench, controls],
  )
  return controls
}

function controlsOf(workbench: Workbench): BoardControls {
  const panel = teamPanelOf(workbench)
  return createBoardControls({
    actions: memberActionsOf(workbench),
    onLoopCadenceControl: panel.controlLoopCadence,
    onFocusMember: actorId => focusMember(workbench, actorId),
    onPrepareMember(actorId) {
      const { projectId, slug } = parseActorId(actorId)
      return deskThreadsOf(workbench).openMemberDeskThread(projectId, slug, {
        title: panel.findMember(projectId, slug)?.name,
      })
    },
    awakeActorIds: () => memberRunsOf(workbench).state.getState().awake,
  })
}
