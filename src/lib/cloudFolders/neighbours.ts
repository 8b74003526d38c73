import type { Binding } from './engine/folderState'

export interface CloudFoldersNeighbours {
  /** Starts a business's computer, and waits until it is running. */
  wakeComputer(binding: Binding): Promise<{ ok: boolean; error?: string }>
}
