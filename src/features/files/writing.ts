/** What a page may write and delete. A markdown document is saved by the store that keeps its versions. */
import { stat, unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { assertChangeable } from '../../lib/base/files/assertChangeable'
import { replaceBytes } from '../../lib/base/files/changeText'
import { inFileQueue, type QueueFileOperation } from '../../lib/base/files/fileQueue'
import { writeFileAtomic } from '../../lib/base/files/writeFileAtomic'
import { textOf } from '../../lib/base/json/fields'
import { isMarkdownPath, MARKDOWN_TOO_LARGE } from '../../lib/docs/markdownPath'
import { renameWithoutReplacing } from '../../lib/docs/renameDoc'
import { type Conflict, fitsDocument, type MarkdownStore } from '../../lib/docs/versions/markdownStore'
import { allowedPath } from '../../lib/security/fileAccess/allowedPath'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

const PLAIN_MAX_CHARACTERS = 5_000_000

export interface FileWritingNeeds {
  bridge: MainBridge
  isPathWritableAsync: FileAccess['isPathWritableAsync']
  queueFileOperation: QueueFileOperation
  documents: Pick<MarkdownStore, 'saveMarkdown' | 'followMove'>
}

export function fileWritingFeature(needs: FileWritingNeeds): void {
  const { bridge, isPathWritableAsync, queueFileOperation, documents } = needs

  bridge.handle('writeFile', payload => {
    const path = textOf(payload?.filePath)
    if (!path || typeof payload.content !== 'string') return refuse('invalid args')
    const write = isMarkdownPath(path) ? writeDocument : writePlain
    return answerOrRefuse(() => write(path, payload.content, payload.expectedContent))
  })

  bridge.handle('deleteFile', payload => {
    if (!textOf(payload?.filePath)) return refuse('invalid args')
    return answerOrRefuse(async () => {
      const path = await allowedPath(payload.filePath, isPathWritableAsync)
      if (!(await stat(path)).isFile()) return refuse('not a file')
      await unlink(path)
      if (isMarkdownPath(path)) await documents.followMove(path)
      return { ok: true }
    })
  })

  // Written anew it would be another file: a script that can't be started, or a copy in place of a link.
  bridge.handle('renameFile', payload => {
    const name = textOf(payload?.newName)
    if (!textOf(payload?.filePath) || !name || basename(name) !== name) return refuse('invalid args')
    return answerOrRefuse(async () => {
      const from = await allowedPath(payload.filePath, isPathWritableAsync)
      const path = await allowedPath(join(dirname(from), name), isPathWritableAsync)
      if (!(await stat(from)).isFile()) return refuse('not a file')
      await inFileQueue(queueFileOperation, from, () => renameWithoutReplacing(from, path))
      if (isMarkdownPath(from)) await documents.followMove(from)
      return { ok: true, path }
    })
  })

  async function writeDocument(path: string, content: string, expected?: string) {
    if (!fitsDocument(content)) return refuse(MARKDOWN_TOO_LARGE)
    if (expected !== undefined && !fitsDocument(expected)) return refuse('Invalid previous document.')
    return (await documents.saveMarkdown(path, content, expected)) ?? { ok: true }
  }

  async function writePlain(path: string, content: string, expected?: string) {
    if (content.length > PLAIN_MAX_CHARACTERS) return refuse('content too large')
    await allowedPath(path, isPathWritableAsync)
    await assertChangeable(path, 'not a file')
    let conflict = undefined as Conflict | undefined
    await inFileQueue(queueFileOperation, path, () =>
      expected === undefined
        ? writeFileAtomic(path, content)
        : replaceBytes(path, bytes => {
            const diskContent = bytes?.toString() ?? expected
            conflict = [expected, content].includes(diskContent) ? undefined : { ok: false, diskContent }
            return conflict ? undefined : content
          }),
    )
    return conflict ?? { ok: true }
  }
}
