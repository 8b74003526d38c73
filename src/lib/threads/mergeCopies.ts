/**
 * Two copies of a chat that began as one: a window's, and what others have written to the disk meanwhile. `base` is the
 * disk's copy as the window last had it, with the very objects that the window shows as far as it hasn't changed them.
 * What was changed here stays, everything else follows the disk.
 */
import type { Message, Thread } from '../../types'

export function mergeCopies(
  base: readonly Message[],
  ours: Message[],
  theirs: readonly Message[],
): Message[] {
  if (theirs === base) return ours
  const before = new Map(base.map(message => [message.id, message]))
  const here = new Map(ours.map(message => [message.id, message]))
  const there = new Set(theirs.map(({ id }) => id))

  const followed = theirs.flatMap(message => {
    const [old, mine] = [before.get(message.id), here.get(message.id)]
    // Old chats hold messages without an id, which can't be told apart.
    if (!message.id || (!old && !mine)) return message
    if (!mine) return []
    // A reply that has ended doesn't open again.
    if (!mine.pending !== !message.pending) return mine.pending ? message : mine
    return old ? mergeFields(old, mine, message) : mine
  })
  /** By the message that they follow here. */
  const added = new Map<string, Message[]>()
  let previousId = ''
  for (const message of ours) {
    if (!message.id) continue
    if (there.has(message.id)) previousId = message.id
    else if (message !== before.get(message.id))
      added.set(previousId, [...(added.get(previousId) ?? []), message])
  }
  const behind = (id: string) => (id && added.get(id)) || []
  return [...(added.get('') ?? []), ...followed.flatMap(message => [message, ...behind(message.id)])]
}

/** Merges what a chat has beside its messages. */
export const mergeRecords = (base: Thread, ours: Thread, theirs: Thread): Thread => ({
  ...mergeFields(base, ours, theirs),
  nuvroContext:
    theirs.nuvroContext && mergeFields(base.nuvroContext ?? {}, ours.nuvroContext ?? {}, theirs.nuvroContext),
})

function mergeFields<Fields extends object>(base: Fields, ours: Fields, theirs: Fields): Fields {
  const changedHere = Object.entries(ours).filter(([name, value]) => value !== base[name as keyof Fields])
  return changedHere.length > 0 ? { ...theirs, ...Object.fromEntries(changedHere) } : theirs
}
