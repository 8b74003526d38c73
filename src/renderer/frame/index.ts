/** What an area needs of the window around it. */

export { Launcher } from './launchers/Launcher'
export { desktopSurfaceVisibility, showsChat } from './mainView'
export { showNotice } from './Notice'
export { chatsInSight } from './navigation/navigation'
export { shortcut } from './navigation/shortcutNames'
export {
  useFitRail,
  useFittedPanelWidth,
  useRailCollapsed,
  useReservedPanelWidth,
  useWholeWidth,
} from './panels/horizontalFitStore'
export { SidebarNavRow } from './sidebar/SidebarNavRow'
export type { Contribution } from './slots/contribution'
export { PanelCloseTabButton, PanelNewTabButton, PanelTab } from './tabs/PanelTabControls'
export { useChatTitle } from './tabs/tabNames'
export { perWindow } from './workbench/perWindow'
export { useActiveProject, usePlace, useWorkbench } from './workbench/useWorkbench'
export { useIsDialogOpen, whileOpen } from './workbench/whileOpen'
export type { Workbench } from './workbench/workbench'
