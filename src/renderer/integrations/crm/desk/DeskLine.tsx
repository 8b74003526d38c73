import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { Button, IconButton, Spinner } from '../../../ui'
import type { Desk } from '../model/desk'

/** At the bottom of the desk: the email being sent, and the result of the last action. */
export function DeskLine({ desk }: { desk: Desk }) {
  const outgoing = useStore(desk.state, state => state.outgoing)
  const line = useStore(desk.state, state => state.line)
  return (
    <>
      {line && (
        <div className="integrations-crm-line" role={line.isError ? 'alert' : 'status'}>
          <span>{line.text}</span>
          {line.undo && (
            <Button size="small" onClick={line.undo}>
              Undo
            </Button>
          )}
          <IconButton label="Dismiss" icon={<X />} size="small" onClick={desk.dismissLine} />
        </div>
      )}
      {outgoing && (
        <div className="integrations-crm-line" role="status">
          <span>
            Sending to {outgoing.name}
            {outgoing.seconds > 0 ? ` in ${outgoing.seconds}` : '...'}
          </span>
          {outgoing.seconds > 0 ? (
            <Button size="small" onClick={desk.undo}>
              Undo
            </Button>
          ) : (
            <Spinner />
          )}
        </div>
      )}
    </>
  )
}
