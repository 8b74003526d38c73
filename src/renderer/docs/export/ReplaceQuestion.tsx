import { useRef } from 'react'
import { Button, Dialog } from '../../ui'

/** A copy of the document that others can edit, and what would be lost there. */
export interface Replacing {
  title: string
  description: string
  /** Shows the copy as it is now. */
  look?: { label: string; open: () => void }
  replace: () => void
}

export function ReplaceQuestion({ of: replacing, onClose }: { of?: Replacing; onClose: () => void }) {
  const cancel = useRef<HTMLButtonElement>(null)
  return (
    <Dialog
      open={replacing !== undefined}
      onOpenChange={onClose}
      isQuestion
      size="small"
      firstFocus={cancel}
      title={replacing?.title}
      description={replacing?.description}
      actions={
        <>
          <Button ref={cancel} onClick={onClose}>
            Cancel
          </Button>
          {replacing?.look && <Button onClick={replacing.look.open}>{replacing.look.label}</Button>}
          <Button
            look="danger"
            onClick={() => {
              onClose()
              replacing?.replace()
            }}
          >
            Replace
          </Button>
        </>
      }
    />
  )
}
