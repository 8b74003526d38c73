/** Reads the lines of an `.env` file: keys and plain values, without escapes, expansion or comments after a value. */
export function parseDotenv(raw: string): Record<string, string> {
  const values: Record<string, string> = {}
  for (const line of raw.split(/\r?\n/).map(line => line.trim())) {
    const equals = line.indexOf('=')
    if (line.startsWith('#') || equals < 1) continue
    const value = line.slice(equals + 1).trim()
    values[line.slice(0, equals).trim()] = value.replace(/^['"]/, '').replace(/['"]$/, '')
  }
  return values
}
