import { createStore } from 'zustand/vanilla'
import { perWindow, type Workbench } from '../frame'
import { teamPanelOf } from '../teamHub/state/teamPanel'

/** How often this window has changed each project's tasks, by project id. Views of tasks then read again. */
export const taskChangesOf = perWindow(() => createStore<Record<string, number>>(() => ({})))

export function noteTasksChanged(workbench: Workbench, projectId: string): void {
  taskChangesOf(workbench).setState(counts => ({ [projectId]: (counts[projectId] ?? 0) + 1 }))
  void teamPanelOf(workbench).reloadTaskProjection(projectId)
}
