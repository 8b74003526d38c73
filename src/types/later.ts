/**
 * Records that cross the bridge and belong to areas which aren't built yet. Each is open here; the area that builds
 * it moves it into its own file and gives it its fields.
 */
type Open = Record<string, unknown>

export type ClockRequest = Open
export type ClockResult = Open
