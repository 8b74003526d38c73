import type { Project } from '../../types'

export const canHoldCloudFolder = ({ path, kind }: Project): boolean => Boolean(path) && kind !== 'cloud'

/** Asks the cloud folder button to open its choice of computers. */
export function chooseCloudComputer(projectId: string): void {
  window.dispatchEvent(new CustomEvent('nuvro:cloud-folder-choose', { detail: { projectId } }))
}
