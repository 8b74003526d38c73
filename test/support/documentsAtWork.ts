/** The requests about files and documents on a real folder with one project, and a page that makes them. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { documentsFeature } from '../../src/features/docs/documents'
import { docWatchFeature } from '../../src/features/docs/docWatch'
import { fileReadingFeature } from '../../src/features/files/reading'
import { fileWritingFeature } from '../../src/features/files/writing'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createHeldDrafts } from '../../src/lib/docs/versions/heldDrafts'
import { createMarkdownStore } from '../../src/lib/docs/versions/markdownStore'
import { createApprovedPaths } from '../../src/lib/security/approvedPaths'
import { createApproveReadPath } from '../../src/lib/security/fileAccess/approveReadPath'
import { createFileAccess } from '../../src/lib/security/fileAccess/fileAccess'
import { fakeBridge } from './fakeIpc'
import { noFileAccessNeighbours } from './neighbours'
import { temporaryFolder } from './temporaryFolder'

/** Paths are relative to the project. */
export function documentsAtWork(files: Record<string, string | Buffer>) {
  const home = temporaryFolder()
  const [project, data] = [join(home, 'work/project'), join(home, 'data')]
  const at = (path: string) => join(project, path)
  function write(path: string, text: string | Buffer) {
    mkdirSync(dirname(at(path)), { recursive: true })
    writeFileSync(at(path), text)
  }
  for (const [path, text] of Object.entries(files)) write(path, text)

  const { bridge, page, tarquen } = fakeBridge()
  const { queueFileOperation, queueFileWrite } = createFileQueue()
  const approved = createApprovedPaths({ userDataFolder: data })
  const env = { TARQUEN_CWD: project }
  const fileAccess = createFileAccess({
    home,
    platform: 'linux',
    env,
    approved,
    neighbours: noFileAccessNeighbours,
  })
  const { isPathReadableAsync, isPathWritableAsync } = fileAccess
  const store = createMarkdownStore({ storeRoot: data, isWritable: isPathWritableAsync })
  fileReadingFeature({ bridge, fileAccess, neighbours: { listWorkspaceFiles: async () => null } })
  fileWritingFeature({ bridge, isPathWritableAsync, queueFileOperation, documents: store })
  const heldDrafts = createHeldDrafts({
    folder: join(data, 'unsaved'),
    store,
    isReadable: isPathReadableAsync,
  })
  onTestFinished(async () => void (await heldDrafts.saveFor()))
  documentsFeature({
    bridge,
    fileAccess,
    store,
    holdDraft: heldDrafts.hold,
    onRenamed: async () => {},
    approveReadPath: createApproveReadPath(approved, data, queueFileWrite),
  })
  const { stopWatchOf } = docWatchFeature({ bridge, isPathReadableAsync })
  onTestFinished(() => stopWatchOf(page.id))

  /** The texts in a document's history, newest first; a draft is marked. */
  async function history(path: string) {
    const { versions = [] } = await tarquen.markdownVersions(at(path))
    return Promise.all(
      versions.map(
        async ({ id, recovered }) =>
          `${recovered ? 'draft: ' : ''}${(await tarquen.markdownVersions(at(path), id)).content}`,
      ),
    )
  }

  return {
    tarquen,
    data,
    store,
    closePage: () => heldDrafts.saveFor(page.id),
    at,
    write,
    history,
    read: (path: string) => readFileSync(at(path), 'utf8'),
  }
}
