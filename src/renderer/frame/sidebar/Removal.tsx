import { useEffect, useState } from 'react'
import type { Project, ThreadSummary } from '../../../types'
import { LossQuestion } from '../../ui'
import { useWorkbench } from '../workbench/useWorkbench'

interface RemovalProps {
  of: Project | ThreadSummary | undefined
  onCancel: () => void
  onConfirm: (gone: Project | ThreadSummary) => void
}

/** Asks before something goes that doesn't come back, or that ends work. */
export function Removal({ of: gone, onCancel, onConfirm }: RemovalProps) {
  const isChat = gone !== undefined && 'title' in gone
  const work = useProjectWork(isChat ? undefined : gone?.id)
  const comesBack = !isChat && gone?.kind === 'local' ? ' Add it again to bring them back.' : ''
  const ends = work?.length ? ` It ends ${new Intl.ListFormat('en').format(work)}.` : ''
  return (
    <LossQuestion
      open={gone !== undefined}
      title={isChat ? 'Delete this chat?' : 'Remove this project from the list?'}
      description={
        isChat
          ? `“${gone.title}” can’t be brought back.`
          : `The chats of “${gone?.name}” leave the list with it. Its folder stays as it is.${comesBack}${ends}`
      }
      confirm={isChat ? 'Delete' : 'Remove'}
      busy={!isChat && !work}
      onCancel={onCancel}
      onConfirm={() => gone && onConfirm(gone)}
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
