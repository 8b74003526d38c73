import { recordOf, trimmedTextOf } from '../../base/json/fields'
import { readFile } from '../../projects/ownFiles'

const LONGEST_ASK = 4000

/** A step that one teammate hands to another. */
export interface HandoffRequest {
  id: string
  from: string
  ask: string
}

/** Null when no file is named. One that can't be used fails: it must never turn into an ordinary tick. */
export async function readHandoffRequest(
  file: string | null | undefined,
  member: string,
): Promise<HandoffRequest | null> {
  if (!file) return null
  const request = recordOf(JSON.parse(await readFile(file, 'utf8')))
  const [ask, from] = [trimmedTextOf(request.ask), trimmedTextOf(request.from)]
  if (!ask || !from) throw new Error('the handoff request has no ask or no sender')
  if (request.to && request.to !== member) throw new Error(`the handoff is for ${request.to}, not ${member}`)
  return { id: String(request.id ?? ''), from, ask: ask.slice(0, LONGEST_ASK) }
}
