/** The one line that stands for a member's file. */
import { cleanText } from './cleanFields'

const HEADING = /^#{1,6}\s+(.+)$/
/** A rule, a heading, or a line such as `Status: …`. */
const NO_GOAL = /^(---$|#{1,6}(\s|$)|([-*+]\s+)?[a-z][\w -]*:)/i

/** The north star of a `MISSION.md`, else the first thing that the file says. */
export function memberMissionFirstLine(missionFile: string): string {
  let isGeneric = false
  let isInNorthStar = false
  for (const line of spokenLines(missionFile)) {
    const heading = HEADING.exec(line)?.[1]
    if (!heading) return withoutListMarker(line)
    if (/^mission$/i.test(heading)) isGeneric = true
    else if (/^north star$/i.test(heading)) isInNorthStar = true
    else if (isInNorthStar) return ''
    else if (!isGeneric) return cleanText(heading)
  }
  return ''
}

/** What a `now.md` says that the member is at. */
export const memberCurrentGoalFromNow = (nowFile: string): string =>
  withoutListMarker(spokenLines(nowFile).find(line => !NO_GOAL.test(line)) ?? '')

const spokenLines = (text: string): string[] => withCommentsBlanked(text).filter(Boolean)

/** Every line, trimmed; those of a comment that opens a line are empty. */
export function withCommentsBlanked(text: string): string[] {
  let isInComment = false
  return text.split('\n').map(written => {
    const line = written.trim()
    if (!isInComment && !line.startsWith('<!--')) return line
    isInComment = !line.includes('-->')
    return ''
  })
}

const withoutListMarker = (line: string): string => cleanText(line.replace(/^[-*+]\s+/, ''))
