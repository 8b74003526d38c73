import type { MessagePart } from '../../../../types'
import { stripInterruptedMarker } from '../../model'
import { type Reply, type ToolEntry, ToolPartGroup } from '../../tools'
import { TextPart } from './TextPart'

interface MessagePartsProps {
  messageId: string
  parts: readonly MessagePart[]
  /** A card says that the reply was cut off. */
  stripInterruptedNote?: boolean
  live?: boolean
  onAnswer?: (reply: Reply) => void
  repliedWith?: string
}

/** What an agent said and did, in the order in which it came. */
export const MessageParts = ({
  messageId,
  parts,
  stripInterruptedNote = false,
  live = false,
  onAnswer,
  repliedWith,
}: MessagePartsProps) => (
  <>
    {partGroups(parts).map(group =>
      'tools' in group ? (
        <ToolPartGroup
          key={group.tools[0]!.toolCall.id ?? `tool-${group.tools[0]!.index}`}
          messageId={messageId}
          entries={group.tools}
          live={live}
          onAnswer={onAnswer}
          repliedWith={repliedWith}
        />
      ) : (
        <TextPart
          key={group.id}
          text={stripInterruptedNote ? stripInterruptedMarker(group.text) : group.text}
          live={live}
        />
      ),
    )}
  </>
)

type PartGroup = { id: string; text: string } | { tools: ToolEntry[] }

/** Tool calls that follow each other are one group. */
function partGroups(parts: readonly MessagePart[]): PartGroup[] {
  const groups: PartGroup[] = []
  let index = 0
  for (const part of parts) {
    const last = groups.at(-1)
    if (part.type === 'text') groups.push(part)
    // A later release may have saved parts of other kinds.
    else if (part.type === 'tool') {
      const entry = { toolCall: part.tool, index: index++ }
      if (last && 'tools' in last) last.tools.push(entry)
      else groups.push({ tools: [entry] })
    }
  }
  return groups
}
