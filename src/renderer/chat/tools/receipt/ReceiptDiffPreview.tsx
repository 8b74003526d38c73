import { useState } from 'react'
import { pluralize } from '../../../../lib/base/text/pluralize'
import { Button } from '../../../ui'
import type { DiffPreview } from './diffPreview'
import './receipt.css'

const ALWAYS_SHOWN = 3
const UNDO_LABELS = { idle: 'Undo', working: 'Undoing...', done: 'Rewound', error: 'Undo failed' }

interface ReceiptDiffPreviewProps {
  previews: readonly DiffPreview[]
  /** Where the files were before the turn. Without it, or its session, there is nothing to go back to. */
  checkpointId?: string
  sessionId?: string
}

export function ReceiptDiffPreview({ previews, checkpointId, sessionId }: ReceiptDiffPreviewProps) {
  const [undo, setUndo] = useState<keyof typeof UNDO_LABELS>('idle')
  const [refusal, setRefusal] = useState<string>()
  if (previews.length === 0) return null
  const undoCheckpoint = window.tarquen?.undoCliCheckpoint
  const isOver = undo === 'working' || undo === 'done'

  async function goBack(target: { sessionId: string; checkpointId: string }) {
    setUndo('working')
    setRefusal(undefined)
    const answer = await undoCheckpoint?.(target).catch(() => undefined)
    setUndo(answer?.ok ? 'done' : 'error')
    setRefusal(answer?.error)
  }

  return (
    <section className="chat-receipt-diff" data-receipt-diff-preview="true">
      <header>
        <strong>Diff</strong>
        <span>
          {pluralize(previews.length, 'preview')}
          {previews.length > ALWAYS_SHOWN && ` · +${previews.length - ALWAYS_SHOWN}`}
        </span>
        {undoCheckpoint && checkpointId && sessionId && (
          <Button
            size="small"
            data-receipt-undo="true"
            disabled={isOver}
            onClick={() => goBack({ sessionId, checkpointId })}
          >
            {UNDO_LABELS[undo]}
          </Button>
        )}
      </header>
      {refusal && <p role="alert">{refusal}</p>}
      <div className="chat-receipt-diff-body">
        {previews.map(({ file, lines }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the previews of a receipt never change
          <figure key={at}>
            {file && <figcaption>{file}</figcaption>}
            <pre>
              {lines.length === 0 && 'No diff lines captured.'}
              {lines.map((line, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
                <DiffLine key={index} line={line} />
              ))}
            </pre>
          </figure>
        ))}
      </div>
    </section>
  )
}

export const DiffLine = ({ line }: { line: string }) => <span data-diff={kindOf(line)}>{line}</span>

function kindOf(line: string): 'added' | 'removed' | undefined {
  if (line.startsWith('+') && !line.startsWith('+++')) return 'added'
  return line.startsWith('-') && !line.startsWith('---') ? 'removed' : undefined
}
