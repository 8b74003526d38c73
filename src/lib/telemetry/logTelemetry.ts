/** An event's own fields. The line's three are taken. */
export type TelemetryFields = { [field: string]: unknown; ts?: never; kind?: never; agentRun?: never }

/** Records one event. Never fails: what can't be written as JSON is left out. */
export type LogTelemetry = (kind: string, fields?: TelemetryFields) => void
