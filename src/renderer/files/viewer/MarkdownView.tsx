import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { DocumentSession } from '../../docs/documentSession'
import { headerActions } from '../../docs/overlay/headerActions'
import { SessionEditor } from '../../docs/overlay/SessionEditor'
import { useDocWatch } from '../../docs/overlay/useDocWatch'
import { saveBeforeTheEnd } from '../../docs/saveBeforeTheEnd'
import { usePlace } from '../../frame'
import { Slot } from '../../ui'
import { DocumentOutline } from './DocumentOutline'

export interface MarkdownViewProps {
  session: DocumentSession
  projectPath: string
  onDiscard: () => void
}

export function MarkdownView({ session, projectPath, onDiscard }: MarkdownViewProps) {
  const { path, text, savedText, readOnly, notice } = useStore(session.state)
  // A window watches one document, and that in the panel beside this one comes first.
  const isPanelOpen = usePlace(({ panels }) => panels.includes('document'))
  useDocWatch(session, isPanelOpen ? undefined : path)
  const holder = useRef<HTMLDivElement>(null)
  const surface = () => holder.current!.querySelector<HTMLElement>('.docs-editor-surface')!
  useEffect(() => saveBeforeTheEnd(() => session), [session])

  return (
    <div className="files-markdown" ref={holder}>
      <div className="files-strip">
        <DocumentOutline markdown={text} scrollerRef={holder} />
        <span role="status">
          {notice ?? (text !== savedText ? 'Edited' : readOnly ? 'Read only' : 'Saved')}
        </span>
        <Slot items={headerActions} session={session} surface={surface} />
      </div>
      <SessionEditor
        session={session}
        projectPath={projectPath}
        onDiscard={onDiscard}
        autoFocus={text === ''}
      />
    </div>
  )
}
