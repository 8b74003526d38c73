/** PDF files of a project, as tabs beside the web's. The main process knows nothing of them. */

export interface PdfDocument {
  rootPath: string
  filePath: string
  fileName: string
}

export interface PdfTab extends PdfDocument {
  id: string
}

export interface PdfTabs {
  tabs: readonly PdfTab[]
  /** Null shows the active web tab. */
  activeId: string | null
}

export function withPdfOpen({ tabs }: PdfTabs, document: PdfDocument): PdfTabs {
  const id = JSON.stringify([document.rootPath, document.filePath])
  return { tabs: tabs.some(tab => tab.id === id) ? tabs : [...tabs, { ...document, id }], activeId: id }
}

export function withPdfClosed({ tabs, activeId }: PdfTabs, id: string): PdfTabs {
  const at = tabs.findIndex(tab => tab.id === id)
  const neighbour = tabs[at + 1] ?? tabs[at - 1]
  return {
    tabs: tabs.filter(tab => tab.id !== id),
    activeId: activeId === id ? (neighbour?.id ?? null) : activeId,
  }
}
