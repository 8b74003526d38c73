import { useEffect, useRef, useState } from 'react'
import type { Project, ThreadSummary } from '../../../types'
import { Button, Dialog } from '../../ui'
import { useWorkbench } from '../workbench/useWorkbench'

interface RemovalProps {
  of: Project | ThreadSummary | undefined
  onCancel: () => void
  onConfirm: (gone: Project | ThreadSummary) => void
}

/** Asks before something goes that doesn't come back, or that ends work. */
export function Removal({ of: gone, onCancel, onConfirm }: RemovalProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  const isChat = gone !== undefined && 'title' in gone
  const work = useProjectWork(isChat ? undefined : gone?.id)
  const ends = work?.length ? ` It ends ${new Intl.ListFormat('en').format(work)}.` : ''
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
          : `The chats of “${gone?.name}” leave the list with it. Its folder stays as it is.${ends}`
      }
      actions={
        <>
          <Button ref={cancel} onClick={onCancel}>
            Cancel
          </Button>
          <Button look="danger" busy={!isChat && !work} onClick={() => gone && onConfirm(gone)}>
            {isChat ? 'Delete' : 'Remove'}
          </Button>
        </>
      }
    />
  )
}

/** Undefined until it is known. */
function useProjectWork(projectId: string | undefined): string[] | undefined {
  const { bridge } = useWorkbench()
  const [known, setKnown] = useState<{ projectId: string; work: string[] }>()
  useEffect(() => {
    if (!projectId) return setKnown(undefined)
    let isAsking = true
    const show = (work: string[]) => isAsking && setKnown({ projectId, work })
    // The main process ends what there is, whether or not it could be told here.
    bridge.listProjectWork(projectId).then(show, () => show([]))
    return () => {
      isAsking = false
    }
  }, [bridge, projectId])
  return known?.projectId === projectId ? known?.work : undefined
}
