import { useStore } from 'zustand'
import { resolveMarkdownLink } from '../chat/markdown'
import type { ThreadViewProps } from '../chat/thread'
import { useWorkbench } from '../frame'
import { documentsOf } from './documents'

/** For a `ThreadView`: its links open documents, and while one is open a reply can be added to it. */
export function useDocumentsInChat(projectPath: string): Pick<ThreadViewProps, 'links' | 'onApplyToDoc'> {
  const workbench = useWorkbench()
  const { state, openMarkdownPath, applyToDoc } = documentsOf(workbench)
  const isOpen = useStore(state, ({ shown }) => shown !== undefined)
  return {
    links: {
      onDocument: link => resolveMarkdownLink(workbench.bridge, projectPath, link).then(openMarkdownPath),
    },
    onApplyToDoc: isOpen ? applyToDoc : undefined,
  }
}
