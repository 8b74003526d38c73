/** One file browser from its showing to its closing: its tree, the file that is open, and what is done to files. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { isMarkdownPath } from '../../../lib/docs/markdownPath'
import type { FileRead } from '../../../types'
import { createDocumentSession, type DocumentSession } from '../../docs/documentSession'
import { toolErrorText } from '../../ui/plainErrorText'
import { opensInEditor, wholeText } from './fileKinds'
import { liesUnder, type NewFileKind, newFileName, safeFileName, withoutTrailingSlash } from './fileNames'
import { createFile, renameFile } from './fileOperations'
import { createFolderTree } from './folderTree'
import { readSavedPlace, savePlace } from './savedPlace'
import type { UnsavedEdits } from './unsavedEdits'

export interface OpenFile extends FileRead {
  path: string
  /** A markdown file is always being edited, and saves itself. */
  session?: DocumentSession
}

export interface FileBrowserState {
  /** Without one the listing is shown. */
  file?: OpenFile
  /** The file that the listing was left for. */
  cameFrom?: string
  /** Present while a file that isn't markdown is being edited. */
  editorText?: string
  newFile?: { draft: string; fileKind: NewFileKind }
  isRenaming?: boolean
  isOpening?: boolean
  isWriting?: boolean
  /** Of the last thing that was tried. */
  error?: string
}

export interface HandedDocument {
  filePath: string
  rootPath: string
  fileName: string
}

export interface FileBrowserNeeds {
  bridge: Bridge
  rootPath: string
  /** Shows a markdown file of the project elsewhere, or rejects with why it can't. */
  onOpenDocument?: (document: HandedDocument) => Promise<unknown>
  onOpenPdf?: (document: HandedDocument) => void
  unsavedEdits: UnsavedEdits
}

export type FileBrowserModel = ReturnType<typeof createFileBrowser>

export function createFileBrowser({
  bridge,
  onOpenDocument,
  onOpenPdf,
  unsavedEdits,
  ...needs
}: FileBrowserNeeds) {
  const rootPath = withoutTrailingSlash(needs.rootPath)
  const saved = readSavedPlace()
  const place = saved.rootPath === rootPath ? saved : undefined
  const tree = createFolderTree(bridge, place?.currentPath ?? rootPath)
  const state = createStore<FileBrowserState>(() => ({}))
  const listing = { scrollTop: place?.scrollTop ?? 0 }
  let newestOpening = 0

  /** False when the open document has edits that would be lost. It tells of that itself. */
  const mayLeave = async () => (await state.getState().file?.session?.secure()) ?? true

  function show(path: string, read: FileRead, { edits = false } = {}): void {
    const { content, readOnly, error } = read
    const session =
      isMarkdownPath(path) && content !== undefined && !error
        ? createDocumentSession({ bridge, path, text: content, readOnly, onRenamed })
        : undefined
    const text = session ? undefined : wholeText(read)
    state.setState({
      file: { ...read, path, session },
      editorText:
        text === undefined ? undefined : (unsavedEdits.get(path)?.text ?? (edits ? text : undefined)),
      isOpening: false,
      isRenaming: false,
      newFile: undefined,
    })
  }

  function onRenamed(from: string, path: string): void {
    const { file } = state.getState()
    if (file?.path === from) state.setState({ file: { ...file, path } })
  }

  const read = (path: string): Promise<FileRead> =>
    bridge.readFile(path).catch(() => ({ error: 'Could not open this file.' }))

  async function openHere(path: string): Promise<void> {
    const opening = ++newestOpening
    state.setState({ isOpening: true, error: undefined })
    const answer = await read(path)
    if (opening === newestOpening) show(path, answer)
  }

  async function openFile(filePath: string): Promise<void> {
    const opening = ++newestOpening
    if (!(await mayLeave()) || opening !== newestOpening) return
    if (onOpenPdf && /\.pdf$/i.test(filePath) && liesUnder(filePath, rootPath)) {
      state.setState({ isOpening: false, error: undefined })
      return onOpenPdf({ filePath, rootPath, fileName: fileNameOf(filePath) })
    }
    if (!onOpenDocument || !isMarkdownPath(filePath) || !liesUnder(filePath, rootPath))
      return openHere(filePath)
    state.setState({ isOpening: false, error: undefined })
    await onOpenDocument({ filePath, rootPath, fileName: fileNameOf(filePath) }).catch(error =>
      state.setState({ error: messageOf(error, 'Could not open this file.') }),
    )
  }

  function leaveFile(): void {
    newestOpening++
    state.setState({
      cameFrom: state.getState().file?.path,
      file: undefined,
      editorText: undefined,
      isOpening: false,
      isRenaming: false,
      error: undefined,
    })
    void tree.refresh()
  }

  /** One at a time. Work that has begun is finished even when the browser closes: half a rename helps nobody. */
  async function attempt(otherwise: string, work: () => Promise<void>): Promise<void> {
    if (state.getState().isWriting) return
    state.setState({ isWriting: true, error: undefined })
    await work().catch(error => state.setState({ error: toolErrorText(error, otherwise) }))
    state.setState({ isWriting: false })
  }

  /** Shows the file that the work has made, unless the person has gone elsewhere meanwhile. */
  async function showMade(make: () => Promise<string>, options: (path: string) => { edits: boolean }) {
    const opening = ++newestOpening
    const path = await make().finally(tree.refresh)
    const answer = await read(path)
    if (answer.error) throw new Error(answer.error)
    if (opening === newestOpening) show(path, answer, options(path))
  }

  function stopEditing(path: string): void {
    unsavedEdits.delete(path)
    if (state.getState().file?.path === path) state.setState({ editorText: undefined })
  }

  /** Agents write the same files, and a plain file has no earlier versions: so each of their changes is told once. */
  async function write({ path, content = '' }: OpenFile, text: string): Promise<void> {
    const { replaces } = unsavedEdits.get(path) ?? { replaces: content }
    const answer = await bridge.writeFile(path, text, replaces).catch(() => undefined)
    if (answer?.ok) return
    if (answer?.diskContent === undefined) throw new Error(answer?.error || 'save failed')
    unsavedEdits.set(path, { text: unsavedEdits.get(path)?.text ?? text, replaces: answer.diskContent })
    throw new Error('This file changed on disk while you were editing. Save again to replace it.')
  }

  function rememberPlace(): void {
    const filePath = state.getState().file?.path ?? null
    const { currentPath } = tree.state.getState()
    savePlace({ rootPath, currentPath, filePath, mode: filePath ? 'file' : 'dir', ...listing })
  }

  return {
    rootPath,
    state,
    tree,
    /** Kept up by the view, and saved with the place. */
    listing,
    rememberPlace,
    openFile,

    /** Answers the function that closes it. */
    start(): () => void {
      void tree.show(tree.state.getState().currentPath)
      if (place?.mode === 'file' && place.filePath) void openHere(place.filePath)
      const watches = [
        state.subscribe((now, before) => now.file?.path !== before.file?.path && rememberPlace()),
        tree.state.subscribe((now, before) => now.currentPath !== before.currentPath && rememberPlace()),
      ]
      return () => {
        newestOpening++
        for (const stop of watches) stop()
        if (!state.getState().isOpening) rememberPlace()
        void mayLeave()
      }
    },

    async showListing(): Promise<void> {
      if (await mayLeave()) leaveFile()
    },
    /** Loses the file's edits. */
    discardFile: leaveFile,

    /** For what others have written. A text that is being edited stays as it is. */
    async refresh(): Promise<void> {
      const { file } = state.getState()
      if (!file) return tree.refresh()
      if (file.session) return file.session.checkDisk()
      const answer = await read(file.path)
      const now = state.getState()
      if (now.file === file && now.editorText === undefined && !now.isWriting)
        state.setState({ file: { ...answer, path: file.path } })
    },

    edit(editorText: string): void {
      const { file } = state.getState()
      if (!file) return
      const replaces = unsavedEdits.get(file.path)?.replaces ?? file.content ?? ''
      if (editorText === file.content) unsavedEdits.delete(file.path)
      else unsavedEdits.set(file.path, { text: editorText, replaces })
      state.setState({ editorText })
    },

    cancelEdit(): void {
      stopEditing(state.getState().file?.path ?? '')
      state.setState({ error: undefined })
    },

    save: () =>
      attempt('save failed', async () => {
        const { file, editorText: content } = state.getState()
        if (!file || content === undefined) return
        await write(file, content)
        if (state.getState().file === file) state.setState({ file: { ...file, content } })
        // What was typed meanwhile is still to be saved.
        const text = unsavedEdits.get(file.path)?.text ?? content
        if (text === content) stopEditing(file.path)
        else unsavedEdits.set(file.path, { text, replaces: content })
      }),

    openNewFile: () =>
      state.setState({ newFile: { draft: 'untitled', fileKind: 'markdown' }, error: undefined }),
    closeNewFile: () => state.setState({ newFile: undefined, error: undefined }),
    changeNewFile: (change: Partial<NonNullable<FileBrowserState['newFile']>>) =>
      state.setState(({ newFile }) => ({ newFile: newFile && { ...newFile, ...change } })),

    createFile: () =>
      attempt('Failed to create file', async () => {
        const { newFile } = state.getState()
        if (!newFile || !(await mayLeave())) return
        const name = newFileName(newFile.draft, newFile.fileKind)
        if (!name) throw new Error('Enter a valid file name')
        await showMade(
          () => createFile(bridge, tree.state.getState().currentPath, name),
          path => ({ edits: opensInEditor(path) }),
        )
      }),

    setRenaming: (isRenaming: boolean) => state.setState({ isRenaming }),

    rename: (typed: string) =>
      attempt('Failed to rename file', async () => {
        const { file, editorText } = state.getState()
        // A document stays one when only a name is typed, as where it is open beside the files.
        const name = file?.session ? newFileName(typed, 'markdown') : safeFileName(typed)
        if (!file || !name || name === fileNameOf(file.path)) return
        // The person may be writing on already: the session saves nothing meanwhile.
        if (file.session && isMarkdownPath(name)) return file.session.rename(name).finally(tree.refresh)
        if (file.session && !(await file.session.flush())) return
        await showMade(
          async () => {
            const edit = unsavedEdits.get(file.path)
            const path = await renameFile(bridge, file.path, name, edit && (() => write(file, edit.text)))
            unsavedEdits.delete(file.path)
            return path
          },
          () => ({ edits: editorText !== undefined || Boolean(file.session) }),
        )
      }),
  }
}
