/** The window's list of projects. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import { messageOf } from '../../lib/base/errors'
import type { Project } from '../../types'

export interface ProjectsState {
  /** Absent until the list has been read. */
  list?: readonly Project[]
  /** Why it can't be read. */
  failure?: string
  isAdding: boolean
}

export interface Projects {
  state: StoreApi<ProjectsState>
  /** Reads the list anew. What is known stays when that fails. */
  load(): Promise<void>
  find(projectId: string): Project | undefined
  /** Asks the person for a folder. Answers nothing when they think better of it. */
  add(): Promise<Project | undefined>
  /** A project that this window has just made gets a greeting of its own, once: `takeCreated` asks for it. */
  noteCreated(projectId: string): void
  takeCreated(projectId: string): boolean
  /** Takes the project off the list. Its folder and its chats stay on the disk. */
  remove(projectId: string): Promise<void>
  rename(projectId: string, name: string): Promise<void>
  /** The list has the new order at once, and the old one again when it can't be saved. */
  reorder(projectIds: string[]): Promise<void>
  showFolder(projectId: string): void
}

type Needed =
  'listProjects' | 'addProject' | 'removeProject' | 'renameProject' | 'reorderProjects' | 'openInFinder'

export function createProjects(bridge: Pick<Bridge, Needed>): Projects {
  const state = createStore<ProjectsState>(() => ({ isAdding: false }))
  const find = (projectId: string) => state.getState().list?.find(({ id }) => id === projectId)

  const created = new Set<string>()

  let latest: Promise<Partial<ProjectsState>> | undefined

  async function load(): Promise<void> {
    const reading = bridge.listProjects().then(
      list => ({ list, failure: undefined }),
      error => ({ failure: messageOf(error) }),
    )
    latest = reading
    const read = await reading
    // An older list may lack a project that is shown by now.
    if (reading === latest) state.setState(read)
    else await latest
  }

  return {
    state,
    load,
    find,

    async add() {
      if (state.getState().isAdding) return undefined
      state.setState({ isAdding: true })
      try {
        const project = await bridge.addProject()
        await load()
        return project ?? undefined
      } finally {
        state.setState({ isAdding: false })
      }
    },

    noteCreated: projectId => void created.add(projectId),
    takeCreated: projectId => created.delete(projectId),

    async remove(projectId) {
      await bridge.removeProject(projectId)
      await load()
    },

    async rename(projectId, name) {
      if (!(await bridge.renameProject(projectId, name))) throw new Error('The project could not be renamed.')
      await load()
    },

    async reorder(projectIds) {
      const { list } = state.getState()
      state.setState({ list: projectIds.flatMap(id => find(id) ?? []) })
      try {
        state.setState({ list: await bridge.reorderProjects(projectIds) })
      } catch (error) {
        state.setState({ list })
        throw error
      }
    },

    showFolder(projectId) {
      const path = find(projectId)?.path
      // A folder that is gone opens nothing, and the list still tells where it was.
      if (path) bridge.openInFinder(path).catch(() => {})
    },
  }
}
