import type { ComponentProps } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import type { DocumentSession } from '../documentSession'
import { MarkdownBlockEditor } from '../editor/MarkdownBlockEditor'
import { FindInDocument } from '../find/FindInDocument'
import { ReadOnlyDocument } from './ReadOnlyDocument'
import { SaveProblemBanner } from './SaveProblemBanner'

interface SessionEditorProps
  extends Pick<ComponentProps<typeof MarkdownBlockEditor>, 'projectPath' | 'autoFocus' | 'versionHistory'> {
  session: DocumentSession
  onDiscard: () => void
}

/** The editor of an open document, and above it whatever keeps the document from being saved. */
export function SessionEditor({ session, onDiscard, ...editor }: SessionEditorProps) {
  const { bridge } = useWorkbench()
  const path = useStore(session.state, state => state.path)
  const text = useStore(session.state, state => state.text)
  const readOnly = useStore(session.state, state => state.readOnly)
  if (readOnly)
    return (
      <FindInDocument>
        <ReadOnlyDocument reason={readOnly} content={text} documentPath={path} bridge={bridge} />
      </FindInDocument>
    )
  return (
    <FindInDocument>
      <SaveProblemBanner session={session} onDiscard={onDiscard} />
      <MarkdownBlockEditor
        value={text}
        onChange={session.onEdited}
        onTyping={session.onTyping}
        documentPath={path}
        bridge={bridge}
        resetKey={session}
        readDraftRef={session.readDraftRef}
        recordDraftRef={session.recordDraftRef}
        {...editor}
      />
    </FindInDocument>
  )
}
