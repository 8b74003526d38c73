import { useState } from 'react'
import { Button, Card, TextField } from '../../ui'
import { MarkdownText } from '../markdown'
import type { Reply } from './labels/askQuestion'
import { planReply } from './labels/plan'
import './toolCards.css'

const LONGEST_CHANGE = 500

interface PlanBriefCardProps {
  /** Of the tool call. */
  label: string
  plan: string
  onAnswer?: (reply: Reply) => void
  /** What the person has answered already. */
  repliedWith?: string
}

/** A plan that waits for the person's yes. */
export function PlanBriefCard({ label, plan, onAnswer, repliedWith = '' }: PlanBriefCardProps) {
  const [change, setChange] = useState('')
  const [sent, setSent] = useState('')

  function answer(wanted?: string) {
    const reply = planReply(wanted)
    setSent(reply.label)
    onAnswer?.(reply)
  }

  return (
    <Card className="chat-tool-card" data-plan-brief="true" aria-label={label}>
      <strong>Proposed plan</strong>
      <div className="chat-tool-answer">
        <MarkdownText text={plan} />
      </div>
      {sent && <footer data-plan-sent="true">Sent: {sent}</footer>}
      {!sent && repliedWith && <footer data-plan-replied="true">You replied: {repliedWith}</footer>}
      {!sent && !repliedWith && onAnswer && (
        <form
          className="chat-tool-answering"
          onSubmit={event => {
            event.preventDefault()
            if (change.trim()) answer(change)
          }}
        >
          <Button look="primary" data-plan-approve="true" onClick={() => answer()}>
            Approve plan
          </Button>
          <TextField
            label="What to change in the plan"
            hidesLabel
            placeholder="Or say what to change…"
            maxLength={LONGEST_CHANGE}
            value={change}
            onChange={event => setChange(event.target.value)}
            data-plan-change="true"
          />
        </form>
      )}
    </Card>
  )
}
