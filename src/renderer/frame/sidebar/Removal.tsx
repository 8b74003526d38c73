import { useRef } from 'react'
import type { Project, ThreadSummary } from '../../../types'
import { Button, Dialog } from '../../ui'

interface RemovalProps {
  of: Project | ThreadSummary | undefined
  onCancel: () => void
  onConfirm: (gone: Project | ThreadSummary) => void
}

/** Asks before something goes that doesn't come back. */
export function Removal({ of: gone, onCancel, onConfirm }: RemovalProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  const isChat = gone !== undefined && 'title' in gone
  return (
    <Dialog
      open={gone !== undefined}
      onOpenChange={onCancel}
      isQuestion
      size="small"
      firstFocus={cancel}
      title={isChat ? 'Delete this chat?' : 'Remove this project from the list?'}
      description={
        isChat
          ? `“${gone.title}” can’t be brought back.`
          : `The chats of “${gone?.name}” leave the list with it. Its folder stays as it is.`
      }
      actions={
        <>
          <Button ref={cancel} onClick={onCancel}>
            Cancel
          </Button>
          <Button look="danger" onClick={() => gone && onConfirm(gone)}>
            {isChat ? 'Delete' : 'Remove'}
          </Button>
        </>
      }
    />
  )
}
