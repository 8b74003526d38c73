/**
 * Reduces a route to what may stand in the telemetry log: the words of the API. Whatever could name a person, a
 * team or a file becomes a placeholder.
 */
import { decodedPart } from '../base/text/webAddress'

/** The API's own words, kept wherever they stand. */
export const KNOWN_SEGMENTS = new Set(
  `api v1 v2 business businesses workspace-picker workspaces file files sync local-fleet nuvro2 turn tool-result
  runs start complete missions by-key connection-capabilities health profile me identity integrations status google
  gmail google-calendar google-drive google-docs google-slides accounts defaults events respond messages drafts send
  ai-computer user wake enable members live usage credits history chat stream feed cards agent my-agents image
  generate world places desktop models browser result presence next cursor local-runs request claim crm auth refresh
  cli exchange apps deck-share users source analytics ambient judge`.split(/\s+/),
)

/** Collections: what follows one of these names one of its members. */
export const ID_PARENTS = new Set(
  `business businesses workspaces accounts messages events files missions apps agent members users threads tasks
  computers jobs people contacts inboxes calendars docs sites start`.split(/\s+/),
)

const PLAIN_WORD = /^[a-z][a-z_-]{0,31}$/
const LONGEST_ROUTE = 200

export function scrubApiRoute(route?: string): string {
  const path = pathOf(route ?? '')
  if (path === undefined) return ':url'
  const segments = path.split('/')
  const kept: string[] = []
  segments.forEach((segment, index) => {
    if (segment) kept.push(scrubSegment(segment, kept.at(-1)))
    else if (index === 0 || index === segments.length - 1) kept.push('')
  })
  return (kept.join('/') || '/').slice(0, LONGEST_ROUTE)
}

function pathOf(route: string): string | undefined {
  const isFullUrl = /^[a-z][a-z\d+.-]*:\/\//i.test(route)
  if (isFullUrl && !URL.canParse(route)) return undefined
  return (isFullUrl ? new URL(route).pathname : route).split(/[?#]/, 1)[0]
}

function scrubSegment(raw: string, before = ''): string {
  const segment = decodedPart(raw) ?? raw
  if (segment.includes('@')) return ':email'
  if (KNOWN_SEGMENTS.has(segment)) return segment
  return PLAIN_WORD.test(segment) && !ID_PARENTS.has(before) ? segment : ':id'
}
