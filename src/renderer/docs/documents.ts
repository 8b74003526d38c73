/**
 * Which document a window shows. Its panel is part of the person's place, so Back and a reload close and open it like
 * any other; the document follows its panel, and leaves only once its edits are safe.
 */
import { createStore } from 'zustand/vanilla'
import { fileNameOf } from '../../lib/base/text/fileName'
import type { OpenedMarkdown } from '../../types'
import { perWindow, type Workbench } from '../frame'
import { openErrorText } from '../ui/plainErrorText'
import { windowStorage } from '../windowStorage'
import { createDocumentSession, type DocumentSession, isMissingFile } from './documentSession'
import { forgetRecentDoc, latestRecentDoc, pushRecentDoc } from './markdownRecents'
import { lastDocOfWindow, moveScrollPosition } from './preferences'

export interface ShownDocument {
  /** Counts the documents that the window has shown. */
  generation: number
  session: DocumentSession
  /** True when the person opened it here, to go on in it. */
  takesFocus: boolean
}

export const documentsOf = perWindow(createDocuments)

function createDocuments({ bridge, dialogs, navigation, panels }: Workbench) {
  const state = createStore<{ shown?: ShownDocument }>(() => ({}))
  const current = () => state.getState().shown?.session
  const isPanelOpen = () => navigation.state.getState().place.panels.includes('document')
  let newestRequest = 0

  /** Rejects with what the person can be told. Of two openings at a time only the later shows its document. */
  async function openMarkdownPath(path: string, { takesFocus = true } = {}): Promise<void> {
    if (!path) return
    const request = ++newestRequest
    const read = await readDocument(path)
    await presentMarkdownDoc(read, { request, takesFocus })
  }

  async function readDocument(path: string): Promise<OpenedMarkdown> {
    const opened = await bridge.openDocByPath(path).catch(() => undefined)
    if (opened?.ok && opened.content !== undefined)
      return { path: opened.path ?? path, content: opened.content, readOnly: opened.readOnly }
    const read = await bridge.readFile(path).catch(() => undefined)
    // The placeholder of a large or binary file would be saved over it.
    if (read?.content !== undefined && !read.error && !read.binary && !read.truncated)
      return { path: read.path ?? path, content: read.content, readOnly: read.readOnly }
    const reason = read?.error || opened?.error || "couldn't open this doc"
    if (!isMissingFile(reason)) throw new Error(openErrorText(reason, reason))
    forgetRecentDoc(windowStorage, path)
    throw new Error('that file was moved or deleted — removed it from recents')
  }

  async function presentMarkdownDoc(
    { path, content: text, readOnly }: OpenedMarkdown,
    { request = ++newestRequest, takesFocus = false } = {},
  ) {
    const before = current()
    const isShownAlready = before?.state.getState().path === path
    if (before && !isShownAlready && !(await before.secure()))
      throw new Error('The open document has edits that could not be saved.')
    if (request !== newestRequest) return
    remember(path)
    // In the same render as the document: a dialog that is still there would take the focus back.
    dialogs.close('quickOpen')
    if (isShownAlready) void before.checkDisk()
    else {
      const session = createDocumentSession({ bridge, path, text, readOnly, onRenamed })
      state.setState({ shown: { generation: request, session, takesFocus } })
    }
    panels.open('document')
  }

  function remember(path: string): void {
    pushRecentDoc(windowStorage, { path, name: fileNameOf(path), at: Date.now() })
    lastDocOfWindow.write(path)
  }

  function onRenamed(from: string, to: string): void {
    forgetRecentDoc(windowStorage, from)
    moveScrollPosition(from, to)
    remember(to)
  }

  function discard(): void {
    state.setState({ shown: undefined })
    panels.close('document')
  }

  async function followPanel(): Promise<void> {
    const session = current()
    if (session && !isPanelOpen()) {
      const isSafe = await session.secure()
      if (current() !== session || isPanelOpen()) return
      if (isSafe) discard()
      else panels.open('document')
    } else if (!session && isPanelOpen()) {
      // A file that is gone leaves no empty panel behind.
      await openMarkdownPath(lastDocOfWindow.read(), { takesFocus: false }).catch(() => {})
      if (!current()) panels.close('document')
    }
  }

  let wasPanelOpen = false
  function onPlaceChanged(): void {
    if (wasPanelOpen === isPanelOpen()) return
    wasPanelOpen = isPanelOpen()
    void followPanel()
  }
  navigation.state.subscribe(onPlaceChanged)
  onPlaceChanged()

  return {
    state,
    openMarkdownPath,
    presentMarkdownDoc,
    /** Closes the document and loses its edits. */
    discard,

    reopenLastDoc: () => openMarkdownPath(latestRecentDoc(windowStorage)?.path ?? ''),

    applyToDoc: (added: string) => current()?.edit(text => appendText(text, added)),

    /** For an engine: saves first, so the file has what the person sees. */
    async savedDocPath(): Promise<string | undefined> {
      await current()?.flush()
      return current()?.state.getState().path
    },
  }
}

function appendText(text: string, added: string): string {
  return added.trim() ? [text.trimEnd(), added.trim()].filter(Boolean).join('\n\n') : text
}
