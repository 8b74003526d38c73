import { createStore } from 'zustand/vanilla'
import { perWindow, type Workbench } from '../frame'
import { teamPanelOf } from '../teamHub/state/teamPanel'

/** How often each project's tasks have been changed from this window, by project id. What shows them reads them again. */
export const taskChangesOf = perWindow(() => createStore<Record<string, number>>(() => ({})))

export function noteTasksChanged(workbench: Workbench, projectId: string): void {
  taskChangesOf(workbench).setState(counts => ({ [projectId]: (counts[projectId] ?? 0) + 1 }))
  void teamPanelOf(workbench).reloadTaskProjection(projectId)
}
