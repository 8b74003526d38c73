/** What quick open offers: the documents of the project that the person is in, and those they opened last. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import type { IndexedFile } from '../../../types'
import { perWindow } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { documentsOf } from '../documents'
import { type RecentDoc, readRecentDocs } from '../markdownRecents'

interface QuickOpenState {
  /** The folder that `files` are of. They stay between two openings, so that there are rows while it is read again. */
  root?: string
  files: readonly IndexedFile[]
  recents: readonly RecentDoc[]
  isLoading: boolean
  error?: string
}

export const quickOpenOf = perWindow(workbench => {
  const { bridge, dialogs, navigation, projects } = workbench
  const state = createStore<QuickOpenState>(() => ({ files: [], recents: [], isLoading: false }))
  let newestIndexing = 0

  const projectPath = () => projects.find(navigation.state.getState().place.projectId)?.path
  const indexedRoot = async () => projectPath() || (await bridge.getConfig()).cwd

  async function index(): Promise<void> {
    const attempt = ++newestIndexing
    const root = await indexedRoot().catch(() => undefined)
    if (root !== state.getState().root) state.setState({ root, files: [] })
    // A failure leaves the rows that there are.
    const listing = root ? await bridge.listMarkdownFiles(root).catch(() => undefined) : undefined
    if (attempt !== newestIndexing) return
    state.setState(({ files }) => ({
      isLoading: false,
      files: listing && !listing.error ? listing.files : files,
    }))
  }

  function openQuickOpen(): void {
    state.setState({ recents: readRecentDocs(windowStorage), error: undefined, isLoading: true })
    dialogs.open('quickOpen')
    void index()
  }

  function showFailure(error: unknown): void {
    if (dialogs.state.getState().open !== 'quickOpen') openQuickOpen()
    state.setState({ recents: readRecentDocs(windowStorage), error: messageOf(error) })
  }

  return {
    state,
    openQuickOpen,
    showFailure,

    pick: (path: string) => documentsOf(workbench).openMarkdownPath(path).catch(showFailure),
  }
})
