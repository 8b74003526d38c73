import { memo } from 'react'
import { ToolReceipts } from '../../ui/cards/ToolReceipts'
import { AskQuestionCard } from './AskQuestionCard'
import { CardFallbackBoundary } from './CardFallbackBoundary'
import { ComputerStepsCard } from './computer/ComputerStepsCard'
import { EngineHandoffCard } from './EngineHandoffCard'
import type { Reply } from './labels/askQuestion'
import { PlanBriefCard } from './PlanBriefCard'
import './toolGroups.css'
import { toolActivityRow } from './toolActivityRow'
import { toolGroupHeading } from './toolGroupHeading'
import { type ToolEntry, toolGroups } from './toolGroups'

export interface ToolPartGroupProps {
  messageId: string
  entries: readonly ToolEntry[]
  /** The message is still streaming. */
  live?: boolean
  onAnswer?: (reply: Reply) => void
  /** What the person has answered to a plan or a question. */
  repliedWith?: string
}

/** One run of tool calls. A long turn has many; while its text grows, only a run whose calls have changed is drawn anew. */
export const ToolPartGroup = memo(
  ({ entries, ...group }: ToolPartGroupProps) => (
    <div className="chat-tool-groups" data-message-part="tool">
      {toolGroups(entries).map(calls => (
        <ToolGroup key={calls[0]!.toolCall.id ?? calls[0]!.index} {...group} entries={calls} />
      ))}
    </div>
  ),
  (before, now) =>
    before.entries.length === now.entries.length &&
    before.entries.every(({ toolCall }, index) => toolCall === now.entries[index]!.toolCall) &&
    before.live === now.live &&
    before.onAnswer === now.onAnswer &&
    before.repliedWith === now.repliedWith,
)

function ToolGroup({ messageId, entries, live = false, ...answering }: ToolPartGroupProps) {
  const [{ toolCall, index }] = entries as [ToolEntry]
  const { id, label, handoff, plan, choices, computer } = toolCall
  const calls = entries.map(entry => entry.toolCall)

  if (computer) return <ComputerStepsCard calls={calls} live={live} />
  if (handoff) return <EngineHandoffCard call={toolCall} live={live} />
  if (plan)
    return (
      <CardFallbackBoundary text={plan}>
        <PlanBriefCard label={label} plan={plan} {...answering} />
      </CardFallbackBoundary>
    )
  if (choices?.length) {
    const draftKey = JSON.stringify([messageId, id ?? index, choices])
    const text = choices.map(({ question, options }) =>
      [question, ...options.map(option => `- ${option.label}`)].join('\n'),
    )
    return (
      <CardFallbackBoundary text={text.join('\n\n')}>
        <AskQuestionCard key={draftKey} draftKey={draftKey} label={label} choices={choices} {...answering} />
      </CardFallbackBoundary>
    )
  }
  return (
    <ToolReceipts
      calls={entries.map(entry => toolActivityRow(entry.toolCall, entry.index, live))}
      summary={toolGroupHeading(calls, live)}
      width="wide"
      density="quiet"
    />
  )
}
