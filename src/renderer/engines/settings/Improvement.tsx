import { useEffect } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { ImprovementStatus } from '../../../types'
import { useWorkbench } from '../../frame'
import { Group, Note, Row, useStatusActions } from '../../settings'
import { latencyText } from '../view/engineTexts'
import { engineLabelForIds } from './engineLabelForIds'
import { ImproveOnce } from './ImproveOnce'

/** What the receipts of past turns say about the engines. */
export function Improvement() {
  const { bridge } = useWorkbench()
  const { status, error, setStatus, act } = useStatusActions<ImprovementStatus>()
  useEffect(
    () => void act(() => bridge.getImprovementStatus().then(setStatus), 'Could not read the receipts.'),
    [bridge, act, setStatus],
  )
  if (!status?.enabled && !error) return null
  const { receipts = 0, successful, failed, interrupted } = status?.totals ?? {}
  return (
    <Group title="Track record">
      <Note tone="danger">{error || status?.error}</Note>
      {status && (
        <Row
          title={
            receipts > 0
              ? `${successful} done · ${failed} failed · ${interrupted} interrupted`
              : 'No turns recorded yet'
          }
          detail="No promotion decision recorded yet."
        />
      )}
      {status?.models.map(({ model, count, avgLatencyMs }) => (
        <Row
          key={model}
          title={engineLabelForIds([model])}
          controls={`${pluralize(count, 'turn')}${avgLatencyMs === null ? '' : ` · ${latencyText(avgLatencyMs)} on average`}`}
        />
      ))}
      {status && <ImproveOnce latest={status.localCodex} />}
    </Group>
  )
}
