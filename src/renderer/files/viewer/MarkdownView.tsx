import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { DocumentSession } from '../../docs/documentSession'
import { MarkdownBlockEditor } from '../../docs/editor/MarkdownBlockEditor'
import { headerActions } from '../../docs/overlay/headerActions'
import { SaveProblemBanner } from '../../docs/overlay/SaveProblemBanner'
import { saveBeforeTheEnd } from '../../docs/saveBeforeTheEnd'
import { useWorkbench } from '../../frame'
import { Slot } from '../../ui'
import { DocumentOutline } from './DocumentOutline'

export interface MarkdownViewProps {
  session: DocumentSession
  projectPath: string
  onDiscard: () => void
}

export function MarkdownView({ session, projectPath, onDiscard }: MarkdownViewProps) {
  const { bridge } = useWorkbench()
  const { path, text, savedText, notice } = useStore(session.state)
  const holder = useRef<HTMLDivElement>(null)
  const surface = () => holder.current!.querySelector<HTMLElement>('.docs-editor-surface')!
  useEffect(() => saveBeforeTheEnd(() => session), [session])

  return (
    <div className="files-markdown" ref={holder}>
      <div className="files-strip">
        <DocumentOutline markdown={text} scrollerRef={holder} />
        <span role="status">{notice ?? (text === savedText ? 'Saved' : 'Edited')}</span>
        <Slot items={headerActions} session={session} surface={surface} />
      </div>
      <SaveProblemBanner session={session} onDiscard={onDiscard} />
      <MarkdownBlockEditor
        value={text}
        onChange={session.onEdited}
        onTyping={session.onTyping}
        documentPath={path}
        projectPath={projectPath}
        bridge={bridge}
        resetKey={session}
        readDraftRef={session.readDraftRef}
        recordDraftRef={session.recordDraftRef}
        autoFocus={text === ''}
      />
    </div>
  )
}
