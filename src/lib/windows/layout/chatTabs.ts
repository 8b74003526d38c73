import type { WindowChatTabs } from '../../../types'
import { type Fields, recordOf } from '../../base/json/fields'
import { ENGINE_CHOICE } from '../../threads/memberRooms'
import { windowIdentifier } from '../windowTarget'

const MEMBER_CHAT = 't_member_'

/** A window's tabs from a page or the layout file, without invalid ones. Undefined unless both lists exist. */
export function cleanChatTabs(value: unknown): WindowChatTabs | undefined {
  const { rooms, threads } = recordOf(value)
  if (!Array.isArray(rooms) || !Array.isArray(threads)) return undefined
  return {
    rooms: distinctTabs(rooms, 'memberSlug').map(({ row, key, place }) => ({
      ...place,
      memberSlug: key,
      ...identifiers(row, ['browsingThreadId']),
    })),
    threads: distinctTabs(threads, 'threadId').map(({ row, key, place }) => {
      const member = identifiers(row, ['memberSlug'])
      const engine = identifiers(recordOf(row.engine), ENGINE_CHOICE)
      const keepsEngine = member.memberSlug && key.startsWith(MEMBER_CHAT) && Object.keys(engine).length > 0
      return { ...place, threadId: key, ...member, ...(keepsEngine && { engine }) }
    }),
  }
}

/** Keeps the first of several rows for the same tab. */
function distinctTabs(rows: unknown[], keyName: string) {
  const seen = new Set<string>()
  return rows.map(recordOf).flatMap(row => {
    const projectId = windowIdentifier(row.projectId)
    const key = windowIdentifier(row[keyName])
    const identity = JSON.stringify([projectId, key])
    if (!projectId || !key || seen.has(identity)) return []
    seen.add(identity)
    const { position } = row
    const hasPosition = typeof position === 'number' && Number.isSafeInteger(position) && position >= 0
    return { row, key, place: { projectId, ...(hasPosition && { position }) } }
  })
}

function identifiers<Name extends string>(row: Fields, names: readonly Name[]) {
  const found: { [Key in Name]?: string } = {}
  for (const name of names) if (windowIdentifier(row[name])) found[name] = windowIdentifier(row[name])
  return found
}
