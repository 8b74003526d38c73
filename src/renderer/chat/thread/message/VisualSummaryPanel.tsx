import { useState } from 'react'
import type { VisualSummary } from '../../../../types'
import { Button, Card, Tooltip } from '../../../ui'

/** Characters of the picture's address. A larger one is decoded only when somebody wants to see it. */
const LARGE_PICTURE = 200_000

const STATUS_WORDS = { generating: 'Generating', done: 'Done', error: 'Failed' }

interface VisualSummaryPanelProps {
  visualSummary: VisualSummary
  onClear?: () => void
}

export function VisualSummaryPanel({ visualSummary, onClear }: VisualSummaryPanelProps) {
  const { status, dataUrl, error } = visualSummary
  const [isRevealed, setIsRevealed] = useState(false)
  const isShown = isRevealed || (dataUrl?.length ?? 0) <= LARGE_PICTURE
  return (
    <Card className="chat-visual-summary">
      <header>
        <strong>Visual summary</strong>
        <span>{STATUS_WORDS[status]}</span>
        {onClear && status !== 'generating' && (
          <Tooltip label="Hide visual summary">
            <Button size="small" look="quiet" onClick={onClear}>
              Hide
            </Button>
          </Tooltip>
        )}
      </header>
      {status === 'generating' && <p>Creating summary…</p>}
      {status === 'error' && <p role="alert">{error || 'Visual summary failed'}</p>}
      {status === 'done' && dataUrl && isShown && (
        <img src={dataUrl} alt="Visual conversation summary" decoding="async" loading="lazy" />
      )}
      {status === 'done' && dataUrl && !isShown && (
        <Button aria-expanded={false} onClick={() => setIsRevealed(true)}>
          Show visual summary
        </Button>
      )}
    </Card>
  )
}
