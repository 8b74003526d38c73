import { documentsOf } from '../../docs'
import type { Workbench } from '../../frame'

/** For a file that can't be opened as a document, the project's files are shown. */
export function openDeskFile(workbench: Workbench, path: string): void {
  const showFiles = () => workbench.panels.open('files')
  if (path.endsWith('.md')) documentsOf(workbench).openMarkdownPath(path).catch(showFiles)
  else showFiles()
}
