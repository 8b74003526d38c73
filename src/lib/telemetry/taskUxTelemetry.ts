const FIELD_NAME = /^[A-Za-z][A-Za-z0-9_]*$/
const LONGEST_TEXT = 240

type Compact = string | number | boolean | null

/** A page's report of a step in the tasks view, reduced to short plain values. */
export function compactTaskUxTelemetry(payload: unknown): Record<string, Compact> {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return {}
  return Object.fromEntries(
    Object.entries(payload).flatMap(([name, value]) => {
      const short = FIELD_NAME.test(name) ? compact(value) : undefined
      return short === undefined ? [] : [[name, short]]
    }),
  )
}

function compact(value: unknown): Compact | undefined {
  if (value === undefined || value === null) return null
  if (typeof value === 'string') return value.slice(0, LONGEST_TEXT)
  if (typeof value === 'boolean' || Number.isFinite(value)) return value as boolean | number
}
