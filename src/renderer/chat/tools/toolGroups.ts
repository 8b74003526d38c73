/** Which neighbouring tool calls share one card. */
import type { ToolCall } from '../../../types'

export interface ToolEntry {
  toolCall: ToolCall
  /** Its place among the calls of its message: its name where the engine gave it none. */
  index: number
}

/** Hand-offs, questions and plans stand alone; steps on the computer and all other calls keep to their own kind. */
export function toolGroups(entries: readonly ToolEntry[]): ToolEntry[][] {
  const groups: ToolEntry[][] = []
  for (const entry of entries) {
    const last = groups.at(-1)
    const first = last?.[0]?.toolCall
    const joins =
      first &&
      !standsAlone(first) &&
      !standsAlone(entry.toolCall) &&
      Boolean(first.computer) === Boolean(entry.toolCall.computer)
    if (joins) last!.push(entry)
    else groups.push([entry])
  }
  return groups
}

const standsAlone = ({ handoff, choices, plan }: ToolCall) => Boolean(handoff || choices?.length || plan)
