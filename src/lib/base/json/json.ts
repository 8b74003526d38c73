/** The value of a JSON text; undefined when it is none. */
export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What a tool printed as JSON: all of it, else its last line, which may follow banners. Null when neither is. */
export function parseJsonMaybe(output: string): unknown {
  const text = output.trim()
  return jsonOf(text) ?? jsonOf(text.slice(text.lastIndexOf('\n') + 1)) ?? null
}
