/**
 * The ids of removed projects, by folder. A project's chats stay on the disk under its id: whoever adds the folder again
 * gets the same one, and with it the chats.
 */
import { join } from 'node:path'
import type { Project } from '../../types'
import { realPathOf } from '../base/files/fileProbes'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { folderOf } from './projectPaths'

export interface RemovedProjectsNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
}

export function createRemovedProjects({ dataFolder, queueFileOperation }: RemovedProjectsNeeds) {
  const file = createJsonFile<Record<string, unknown>>({
    file: join(dataFolder, 'removed-projects.json'),
    empty: {},
    valueIn: json => (isRecord(json) ? json : undefined),
    queueFileOperation,
  })

  return {
    async note(project: Project): Promise<void> {
      const folder = folderOf(project)
      if (!folder || project.kind === 'cloud') return
      const path = await realPathOf(folder)
      await file.change(known => ({ ...known, [path]: project.id }))
    },

    /** Empty for a folder that was no project before. */
    async idOf(folder: string): Promise<string> {
      const ids = await file.read().catch((): Record<string, unknown> => ({}))
      return textOf(ids[await realPathOf(folder)])
    },
  }
}
