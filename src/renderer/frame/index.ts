/** What an area needs of the window around it. */
export { desktopSurfaceVisibility } from './mainView'
export type { Contribution } from './slots/contribution'
export { perWindow } from './workbench/perWindow'
export { useActiveProject, usePlace, useWorkbench } from './workbench/useWorkbench'
export type { Workbench } from './workbench/workbench'
