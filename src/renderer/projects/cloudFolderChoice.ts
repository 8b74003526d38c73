import type { Project } from '../../types'

const CHOOSE = 'nuvro:cloud-folder-choose'

export const canHoldCloudFolder = ({ path, kind }: Project): boolean => Boolean(path) && kind !== 'cloud'

/** Asks the cloud folder button to open its choice of computers. */
export function chooseCloudComputer(projectId: string): void {
  window.dispatchEvent(new CustomEvent(CHOOSE, { detail: { projectId } }))
}

/** For as long as the page lives. */
export function onCloudComputerChoice(listener: (projectId: string) => unknown): void {
  window.addEventListener(CHOOSE, event => listener((event as CustomEvent).detail.projectId))
}
