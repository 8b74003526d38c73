/** What stands between the first "## heading" of this name and the next heading of that rank; empty without one. */
export function markdownSection(content: string, heading: string): string {
  const lines = content.split(/\r?\n/)
  const start = lines.findIndex(line => line.trim() === `## ${heading}`)
  const below = start < 0 ? [] : lines.slice(start + 1)
  const end = below.findIndex(line => line.startsWith('## '))
  return (end < 0 ? below : below.slice(0, end)).join('\n').trim()
}
