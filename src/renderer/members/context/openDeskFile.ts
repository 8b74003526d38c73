import { documentsOf } from '../../docs'
import type { Workbench } from '../../frame'

/** What is no document, or can't be opened as one, is found among the project's files. */
export function openDeskFile(workbench: Workbench, path: string): void {
  const showFiles = () => workbench.panels.open('files')
  if (path.endsWith('.md')) documentsOf(workbench).openMarkdownPath(path).catch(showFiles)
  else showFiles()
}
