/** What the person asks of a member: the unticked lines of its `feedback.md`. Nothing that the member writes counts. */
import { join } from 'node:path'
import { FEEDBACK_FILENAME } from '../../members/desk/deskFiles'
import { memberFolder } from '../../members/memberFiles'
import { cleanText } from '../../members/roster/cleanFields'
import { readText } from '../../projects/ownFiles'
import { shortHash } from './shortHash'

const UNTICKED = /^\s*-\s*\[\s\](.+)$/

export const steeringItemsFromContent = (content: string): string[] =>
  content.split(/\r?\n/).flatMap(line => {
    const request = UNTICKED.exec(line)?.[1]
    return request ? shortHash(cleanText(request)) : []
  })

export const readMemberSteeringItems = (root: string, slug: string): Promise<string[]> =>
  readText(join(memberFolder(root, slug), FEEDBACK_FILENAME)).then(steeringItemsFromContent, () => [])

/** An item that has gone was ticked off by the member itself, which is no news. */
export function hasNewSteeringItem(seen: readonly string[], items: readonly string[]): boolean {
  const known = new Set(seen)
  return items.some(item => !known.has(item))
}
