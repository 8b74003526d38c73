import { type ReactNode, type RefObject, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { useStableCallback } from '../../ui'
import { createDraftHistory } from './draftHistory'
import { MarkdownEditSurface } from './MarkdownEditSurface'
import type { GivenHost } from './surface'
import './editor.css'

export interface MarkdownBlockEditorProps extends GivenHost {
  value: string
  /** Gets every text that the editor records. Opening a document records none. */
  onChange: (text: string) => void
  /** A new key starts afresh, and drops what was still being typed: read the draft before changing it. */
  resetKey?: unknown
  /** Holds a function that commits what is still being typed and gives the latest text. */
  readDraftRef?: RefObject<(() => string) | null>
  /** Holds a function that records another text as an edit, which can be undone. */
  recordDraftRef?: RefObject<((text: string) => void) | null>
  statusHeader?: { taskAtHand?: string; loopStatus?: string }
  /** Stands under the status line. A text that it restores is an edit like any other, and can be undone. */
  versionHistory?: (restore: (text: string) => void) => ReactNode
  autoFocus?: boolean
}

/** One markdown document, edited as it looks. It scrolls by itself; when to write the file is up to its host. */
export function MarkdownBlockEditor({
  value,
  onChange,
  documentPath,
  resetKey = documentPath,
  readDraftRef,
  recordDraftRef,
  statusHeader,
  versionHistory,
  autoFocus = false,
  ...host
}: MarkdownBlockEditorProps) {
  const report = useStableCallback(onChange)
  const [history] = useState(() => createDraftHistory(value, report))
  const lastKey = useRef(resetKey)
  // Not the path: in a renamed document, the person may be writing on.
  const [surfaceKey, setSurfaceKey] = useState(history.revision)

  const readDraft = useStableCallback(() => {
    history.flushPendingRef.current?.()
    return history.draft
  })
  useImperativeHandle(readDraftRef, () => readDraft, [readDraft])
  // This runs before the surface closes, so the last words typed still reach the host.
  useLayoutEffect(() => () => void readDraft(), [readDraft])

  useLayoutEffect(() => {
    const isSameDocument = Object.is(resetKey, lastKey.current)
    if (!isSameDocument || value !== history.draft)
      history.resetDraft(value, { preserveRevision: isSameDocument })
    lastKey.current = resetKey
    setSurfaceKey(history.revision)
  }, [value, resetKey, history])

  const restore = useStableCallback((text: string) => {
    readDraft()
    history.recordDraft(text)
  })
  useImperativeHandle(recordDraftRef, () => restore, [restore])

  return (
    <div className="docs-editor" key={surfaceKey}>
      <StatusLine {...statusHeader} />
      {documentPath && versionHistory?.(restore)}
      <MarkdownEditSurface history={history} autoFocus={autoFocus} documentPath={documentPath} {...host} />
    </div>
  )
}

function StatusLine({ taskAtHand = '', loopStatus = '' }) {
  const [task, status] = [taskAtHand.trim(), loopStatus.trim()]
  if (!task && !status) return null
  return (
    <div className="docs-editor-status" role="status">
      {status && <strong>{status}</strong>}
      {task && (
        <span title={task}>
          <b>Task:</b> {task}
        </span>
      )}
    </div>
  )
}
