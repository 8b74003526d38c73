/** What other areas do with documents: `documentsOf(workbench).openMarkdownPath(path)`. */
export { documentsOf } from './documents'
export { useDocumentsInChat } from './useDocumentsInChat'
