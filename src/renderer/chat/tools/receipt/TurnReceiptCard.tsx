import { textOf } from '../../../../lib/base/json/fields'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { NuvroTurnReceipt, ReceiptAction } from '../../../../types'
import { engineLabelForIds } from '../../../engines/settings/engineLabelForIds'
import { Disclosure } from '../../../ui'
import { StatusMark } from '../../../ui/cards/Status'
import { formatElapsed } from '../../model'
import { diffPreviews } from './diffPreview'
import { ReceiptActions } from './ReceiptActions'
import { ReceiptDiffPreview } from './ReceiptDiffPreview'
import { receiptToolRows } from './receiptToolRows'
import './receipt.css'

const GOING_ON: readonly ReceiptAction[] = ['resume', 'retry', 'handoff-claude', 'handoff-codex']

interface TurnReceiptCardProps {
  receipt: NuvroTurnReceipt
  onAction?: (action: ReceiptAction) => void
}

/** How a turn went: one line, and what it did behind it. Where it went wrong, what can be done next stands in the open. */
export function TurnReceiptCard({ receipt, onAction }: TurnReceiptCardProps) {
  const { success, expectation, error, files_changed: files = [], checkpoint_id, threadId, source } = receipt
  const wentWrong = success === false || expectation?.level === 'fail'
  const rows = receiptToolRows(receipt.tool_events)
  const actions = onAction && <ReceiptActions actions={GOING_ON} onAction={onAction} />
  const reason = expectation?.detail ?? error
  return (
    <section className="chat-receipt" aria-label="Turn receipt">
      <Disclosure heading={[expectation?.label ?? 'Receipt', ...factsOf(receipt)].join(' · ')}>
        {reason && <p>{reason}</p>}
        {rows.length > 0 && (
          <ul>
            {rows.map(({ id, label, done }) => (
              <li key={id} title={label}>
                <StatusMark status={done ? 'completed' : 'unknown'} />
                <span>{label}</span>
              </li>
            ))}
          </ul>
        )}
        {files.length > 0 && (
          <ul aria-label="Files changed">
            {files.map(file => (
              <li key={file} title={file}>
                <span>{file}</span>
              </li>
            ))}
          </ul>
        )}
        <ReceiptDiffPreview
          previews={diffPreviews(receipt)}
          checkpointId={checkpoint_id}
          sessionId={source === 'qv_cli' ? textOf(receipt.session_id) : threadId}
        />
        {!wentWrong && actions}
      </Disclosure>
      {wentWrong && actions}
    </section>
  )
}

function factsOf({ model, latency_ms, billing, files_changed: files = [] }: NuvroTurnReceipt): string[] {
  const credits = billing?.credits_charged
  return [
    // The cloud engine's tiers have names for people.
    model?.startsWith('nuvro') ? engineLabelForIds([model]) : (model ?? ''),
    latency_ms ? formatElapsed(latency_ms) : '',
    credits ? pluralize(credits, 'credit') : '',
    files.length > 0 ? `${pluralize(files.length, 'file')} changed` : '',
  ].filter(Boolean)
}
