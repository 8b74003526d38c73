/** The team section of `nuvro/ROSTER.md`. All other lines of that file are the person's. */

const HEADING = /^##\s/
const TEAM_HEADING = /^##\s+team\s*$/i
const TEAM_LINE = /^- *([a-z0-9][a-z0-9-]*) *: *(.*?)\s*$/i

/** The value of each teammate's line, by slug. */
export function teamLines(text: string): Map<string, string> {
  const values = new Map<string, string>()
  let isInTeam = false
  for (const line of text.split('\n')) {
    if (HEADING.test(line)) isInTeam = TEAM_HEADING.test(line)
    const [, slug, value] = (isInTeam && TEAM_LINE.exec(line)) || []
    if (slug && value) values.set(slug.toLowerCase(), value)
  }
  return values
}

/** Without a value the line is removed. */
export function withTeamLine(text: string | undefined, slug: string, value: string | undefined): string {
  const lines = (text || '# roster').trimEnd().split('\n')
  if (value && !lines.some(line => TEAM_HEADING.test(line))) lines.push('', '## team')
  const start = lines.findIndex(line => TEAM_HEADING.test(line))
  if (start >= 0) {
    const end = lines.findIndex((line, at) => at > start && HEADING.test(line))
    const section = lines.slice(start, end < 0 ? undefined : end)
    const own = section.findIndex(line => TEAM_LINE.exec(line)?.[1]?.toLowerCase() === slug)
    const written = value ? [`- ${slug}: ${value}`] : []
    if (own >= 0) lines.splice(start + own, 1, ...written)
    else lines.splice(start + section.findLastIndex(line => line.trim()) + 1, 0, ...written)
  }
  return `${lines.join('\n')}\n`
}
