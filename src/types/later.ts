/**
 * Records that cross the bridge and belong to areas which aren't built yet. Each is open here; the area that builds
 * it moves it into its own file and gives it its fields.
 */
type Open = Record<string, unknown>

export type ClockRequest = Open
export type ClockResult = Open
export type CrmDeskMarkRequest = Open
export type CrmDeskResult = Open
export type CrmDeskSendRequest = Open
export type CrmDeskSendResult = Open
export type CrmDeskToday = Open
export type CrmImportResult = Open
export type CrmInstallResult = Open
export type CrmWorkspacesResult = Open
export type PaneArgs = Open
export type PaneRequest = Open
export type PaneResult = Open
