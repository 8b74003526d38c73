/** The folders that have been listed so far. A folder is listed only when it is shown or expanded. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import type { DirListing } from '../../../types'
import { pathIn } from './fileNames'

export interface TreeState {
  /** The one whose entries are the top rows. */
  currentPath: string
  entriesByDir: ReadonlyMap<string, DirListing['files']>
  expandedPaths: ReadonlySet<string>
  loadingPaths: ReadonlySet<string>
  treeError?: string
}

export interface TreeRow {
  path: string
  name: string
  isDir: boolean
  depth: number
  isExpanded: boolean
  isLoading: boolean
}

export function createFolderTree(bridge: Pick<Bridge, 'listDir'>, currentPath: string) {
  const state = createStore<TreeState>(() => ({
    currentPath,
    entriesByDir: new Map(),
    expandedPaths: new Set(),
    loadingPaths: new Set(),
  }))
  const newestLoads = new Map<string, symbol>()

  /** Only a load that somebody waits for tells of its failure. A newer load takes over that wait. */
  async function load(path: string, { isAwaited = false } = {}): Promise<void> {
    const request = Symbol()
    newestLoads.set(path, request)
    if (isAwaited)
      state.setState(now => ({ loadingPaths: including(now.loadingPaths, path), treeError: undefined }))
    const { files, error } = await bridge
      .listDir(path)
      .catch(cause => ({ files: [], error: messageOf(cause) }))
    if (newestLoads.get(path) !== request) return
    newestLoads.delete(path)

    const { entriesByDir, expandedPaths, loadingPaths } = state.getState()
    if (!error) state.setState({ entriesByDir: new Map(entriesByDir).set(path, files) })
    else if (loadingPaths.has(path))
      state.setState({ treeError: error, expandedPaths: without(expandedPaths, path) })
    state.setState({ loadingPaths: without(loadingPaths, path) })
  }

  return {
    state,
    load,

    show(path: string): Promise<void> {
      state.setState({ currentPath: path })
      return load(path, { isAwaited: true })
    },

    async toggle(path: string): Promise<void> {
      const { expandedPaths } = state.getState()
      if (expandedPaths.has(path)) return state.setState({ expandedPaths: without(expandedPaths, path) })
      state.setState({ expandedPaths: including(expandedPaths, path) })
      await load(path, { isAwaited: true })
    },

    /** Lists anew all that is in view. */
    async refresh(): Promise<void> {
      const now = state.getState()
      const expanded = treeRows(now).filter(row => row.isExpanded)
      await Promise.all([now.currentPath, ...expanded.map(row => row.path)].map(path => load(path)))
    },
  }
}

export function treeRows(tree: TreeState, dirPath = tree.currentPath, depth = 0): TreeRow[] {
  return (tree.entriesByDir.get(dirPath) ?? []).flatMap(({ name, isDir }) => {
    const path = pathIn(dirPath, name)
    const isExpanded = isDir && tree.expandedPaths.has(path)
    const isLoading = tree.loadingPaths.has(path)
    const row = { path, name, isDir, depth, isExpanded, isLoading }
    return isExpanded && !isLoading ? [row, ...treeRows(tree, path, depth + 1)] : row
  })
}

const including = (paths: ReadonlySet<string>, path: string) => new Set(paths).add(path)
const without = (paths: ReadonlySet<string>, path: string) =>
  new Set([...paths].filter(kept => kept !== path))
