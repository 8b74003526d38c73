import { ArrowRight } from 'lucide-react'
import type { ToolCall } from '../../../types'
import { Card, Disclosure } from '../../ui'
import { formatElapsed, useElapsedLabel } from '../model'
import './toolCards.css'

interface EngineHandoffCardProps {
  call: ToolCall
  live: boolean
}

/** Another engine was asked: who, for what, and what came back. */
export function EngineHandoffCard({ call, live }: EngineHandoffCardProps) {
  const { handoff, startedAt, endedAt } = call
  const status = statusOf(call, live)
  const running = useElapsedLabel(startedAt, status === 'running')
  if (!handoff) return null
  const isTimed = startedAt !== undefined && endedAt !== undefined
  const elapsed = running || (isTimed ? formatElapsed(Math.max(0, endedAt - startedAt)) : '')
  return (
    <Card className="chat-tool-card" data-engine-handoff="true" data-handoff-status={status}>
      <header>
        <strong>{handoff.caller}</strong>
        <ArrowRight role="img" aria-label="asked" />
        <strong>{handoff.engines.join(' + ')}</strong>
        {handoff.model && <span>{handoff.model}</span>}
      </header>
      {handoff.task && <p>{handoff.task}</p>}
      <footer>
        {STATUS_WORDS[status]}
        {elapsed && <span data-handoff-elapsed="true"> · {elapsed}</span>}
      </footer>
      {handoff.response && (
        <Disclosure heading="View response">
          <pre className="chat-tool-answer">{handoff.response}</pre>
        </Disclosure>
      )}
    </Card>
  )
}

const STATUS_WORDS = {
  failed: 'Needs attention',
  returned: 'Response received',
  running: 'Working',
  interrupted: 'Stopped, result unconfirmed',
}

function statusOf({ handoff }: ToolCall, live: boolean): keyof typeof STATUS_WORDS {
  if (handoff?.failed) return 'failed'
  if (handoff?.received) return 'returned'
  return live ? 'running' : 'interrupted'
}
