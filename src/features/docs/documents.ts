/** Opening and renaming a document, and its earlier versions. Saving is `writeFile`, in `features/files`. */
import type { MainBridge, Payload } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import { hasText, textOf } from '../../lib/base/json/fields'
import { documentPath } from '../../lib/docs/documentPath'
import { isMarkdownPath } from '../../lib/docs/markdownPath'
import { readMarkdownPayload } from '../../lib/docs/readMarkdownPayload'
import { renamedPath, renameWithoutReplacing } from '../../lib/docs/renameDoc'
import type { HeldDrafts } from '../../lib/docs/versions/heldDrafts'
import { fitsDocument, type MarkdownStore } from '../../lib/docs/versions/markdownStore'
import { allowedPath } from '../../lib/security/fileAccess/allowedPath'
import type { ApproveReadPath } from '../../lib/security/fileAccess/approveReadPath'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

export interface DocumentsNeeds {
  bridge: MainBridge
  fileAccess: Pick<FileAccess, 'isPathReadableAsync' | 'isPathWritableAsync'>
  approveReadPath: ApproveReadPath
  store: MarkdownStore
  holdDraft: HeldDrafts['hold']
  onRenamed: (from: string, to: string) => Promise<void>
}

export function documentsFeature({
  bridge,
  fileAccess,
  approveReadPath,
  store,
  holdDraft,
  onRenamed,
}: DocumentsNeeds): void {
  const { isPathReadableAsync, isPathWritableAsync } = fileAccess
  /** Versions and drafts lie in our own store, so the right to read the document is enough. */
  const hasVersions = async (path: unknown) => isMarkdownPath(path) && isPathReadableAsync(path)

  bridge.handle('openDocByPath', payload =>
    answerOrRefuse(async () => {
      const { path, content, readOnly } = await readMarkdownPayload(
        await documentPath(payload?.filePath, isPathReadableAsync),
      )
      await approveReadPath(path)
      return { ok: true, path, content, readOnly }
    }, 'could not open'),
  )

  bridge.handle('renameDoc', payload =>
    answerOrRefuse(async () => {
      if (textOf(payload?.oldPath) && !hasText(payload.newName)) return refuse('empty name')
      const from = await documentPath(payload?.oldPath, isPathWritableAsync)
      const path = await allowedPath(renamedPath(from, payload.newName), isPathWritableAsync)
      if (path === from) return { ok: true, path, unchanged: true }
      await store.withMarkdownFileOperation(from, () => renameWithoutReplacing(from, path))
      await store.followMove(from, path)
      await onRenamed(from, path)
      return { ok: true, path }
    }, 'rename failed'),
  )

  bridge.handle('markdownVersions', async payload => {
    if (!(await hasVersions(payload?.filePath))) return { error: 'path not allowed' }
    return store.readVersions(payload.filePath, payload.id).catch(error => ({ error: messageOf(error) }))
  })

  bridge.handle('keepMarkdownDraft', (payload, { sender }) =>
    answerOrRefuse(async () => {
      if (payload?.replaces) return hold(sender.id, payload)
      if (!(await hasVersions(payload?.filePath))) return refuse('path not allowed')
      if (!fitsDocument(payload.content)) return refuse('Invalid draft.')
      await store.keepDraft(payload.filePath, payload.content)
      return { ok: true }
    }),
  )

  /** At once, since the page may be about to go. Its right to the file is tested when the draft is saved. */
  function hold(pageId: number, { filePath, content, replaces = [] }: Payload<'keepMarkdownDraft'>) {
    if (!hasText(filePath) || ![content, ...replaces].every(fitsDocument)) return refuse('Invalid draft.')
    holdDraft(pageId, { path: filePath, text: content, replaces })
    return { ok: true }
  }
}
