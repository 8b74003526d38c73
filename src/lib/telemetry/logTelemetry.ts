/** An event's own fields. The names of the line's three are reserved. */
export type TelemetryFields = { [field: string]: unknown; ts?: never; kind?: never; agentRun?: never }

/** Logs one event. Never fails: values that JSON can't represent are left out. */
export type LogTelemetry = (kind: string, fields?: TelemetryFields) => void
