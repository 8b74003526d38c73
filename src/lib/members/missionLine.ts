const HEADING = /^#{1,6}\s+(.+)$/

/** A member's mission in one line: the north star of its `MISSION.md`, else the first thing that the file says. */
export function missionLine(missionFile: string): string {
  let isGeneric = false
  let isInNorthStar = false
  for (const line of spokenLines(missionFile)) {
    const heading = HEADING.exec(line)?.[1]
    if (!heading) return cleaned(line.replace(/^[-*+]\s+/, ''))
    if (/^mission$/i.test(heading)) isGeneric = true
    else if (/^north star$/i.test(heading)) isInNorthStar = true
    else if (isInNorthStar) return ''
    else if (!isGeneric) return cleaned(heading)
  }
  return ''
}

/** Trimmed, without empty lines and comments. */
function* spokenLines(text: string): Iterable<string> {
  let isInComment = false
  for (const line of text.split('\n').map(line => line.trim())) {
    if (isInComment || line.startsWith('<!--')) isInComment = !line.includes('-->')
    else if (line) yield line
  }
}

const cleaned = (line: string): string => line.replace(/\s+/g, ' ')
