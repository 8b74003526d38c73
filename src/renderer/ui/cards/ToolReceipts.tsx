import { useState } from 'react'
import { Disclosure } from '../Disclosure'
import { CardFrame, type FrameProps } from './CardFrame'
import { StatusMark } from './Status'
import { countedSummary, listedCalls, type ReceiptCall, shortObject, verbOf } from './toolReceiptCalls'
import './toolReceipts.css'

export interface ToolReceiptsProps extends FrameProps {
  calls: ReceiptCall[]
  summary?: string
}

/** What an agent does right now and, once all of it has ended, what it did. */
export function ToolReceipts({ calls, summary, ...frame }: ToolReceiptsProps) {
  const [isOpen, setIsOpen] = useState(false)
  const { hasFinished, listed } = listedCalls(calls, isOpen)
  return (
    <CardFrame {...frame}>
      {hasFinished ? (
        <button
          type="button"
          className="ui-kit-receipts-heading"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <span className="ui-kit-grow">
            {summary ||
              countedSummary(calls.length, calls.filter(({ status }) => status === 'failed').length)}
          </span>
          <span className="ui-kit-quiet">{isOpen ? 'Hide detail' : 'Show detail'}</span>
        </button>
      ) : (
        <div>Working{summary && ` ${summary}`}</div>
      )}
      {listed.length > 0 && (
        <ul className="ui-kit-receipts">
          {listed.map(call => (
            <li key={call.id} data-tool-receipt-row="true">
              <StatusMark status={call.status} />
              <Receipt {...call} />
            </li>
          ))}
        </ul>
      )}
    </CardFrame>
  )
}

function Receipt(call: ReceiptCall) {
  const { object, detail } = call
  const verb = verbOf(call)
  if (detail) {
    return (
      <Disclosure heading={`${verb} ${object}`}>
        <pre>{detail}</pre>
      </Disclosure>
    )
  }
  const short = shortObject(object)
  return (
    <span title={short === object ? undefined : object}>
      {verb} {short}
    </span>
  )
}
