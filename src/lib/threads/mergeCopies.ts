/** Two copies of a chat that began as one: a window's, and what others have written to the disk meanwhile. */
import type { Message } from '../../types'

/**
 * `base` is the disk's copy as the window last had it, with the same objects as far as nothing was changed here. What was
 * changed here stays, everything else follows the disk.
 */
export function mergeCopies(
  base: readonly Message[],
  ours: readonly Message[],
  theirs: readonly Message[],
): Message[] {
  const before = new Map(base.map(message => [message.id, message]))
  const here = new Map(ours.map(message => [message.id, message]))
  const there = new Set(theirs.map(({ id }) => id))
  const isChangedHere = ({ id }: Message) => before.has(id) && here.has(id) && here.get(id) !== before.get(id)

  const merged = theirs.flatMap(message => {
    if (before.has(message.id) && !here.has(message.id)) return []
    return isChangedHere(message) ? here.get(message.id)! : message
  })
  /** By the message that they follow here. */
  const added = new Map<string, Message[]>()
  let place = ''
  for (const message of ours) {
    if (there.has(message.id)) place = message.id
    else if (!before.has(message.id) || isChangedHere(message))
      added.set(place, [...(added.get(place) ?? []), message])
  }
  const behind = (id: string) => added.get(id) ?? []
  return [...behind(''), ...merged.flatMap(message => [message, ...behind(message.id)])]
}
