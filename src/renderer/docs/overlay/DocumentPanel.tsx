import { useStore } from 'zustand'
import { usePlace, useWorkbench } from '../../frame'
import { lazyView } from '../../ui'
import { documentsOf } from '../documents'

const MarkdownDocOverlay = lazyView(async () => (await import('./MarkdownDocOverlay')).MarkdownDocOverlay)

export function DocumentPanel({ onClose, isAlone = false }: { onClose: () => void; isAlone?: boolean }) {
  const { state, discard } = documentsOf(useWorkbench())
  const shown = useStore(state, ({ shown }) => shown)
  if (!shown) return null
  const { generation, session, takesFocus } = shown
  return (
    <MarkdownDocOverlay
      key={generation}
      session={session}
      takesFocus={takesFocus}
      isAlone={isAlone}
      onClose={onClose}
      onDiscard={discard}
    />
  )
}

/** A window without projects has no panels, and still shows a document that the system hands to it. */
export function DocumentWithoutFrame() {
  const { panels, projects } = useWorkbench()
  const hasFrame = useStore(projects.state, ({ list }) => Boolean(list?.length))
  const isOpen = usePlace(place => place.panels.includes('document'))
  return isOpen && !hasFrame && <DocumentPanel isAlone onClose={() => panels.close('document')} />
}
