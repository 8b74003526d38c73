import type { FileIndex } from '../../types'

/** What the file requests ask of other areas. `src/assembly/slots.ts` says who answers. */
export interface FilesNeighbours {
  /** One fast pass that follows the project's ignore rules. Null where the caller has to walk by itself. */
  listWorkspaceFiles(
    root: string,
    options: {
      all: boolean
      exts: ReadonlySet<string>
      skipDirs: ReadonlySet<string>
      keepHiddenDirs: ReadonlySet<string>
    },
  ): Promise<FileIndex | null>
}
