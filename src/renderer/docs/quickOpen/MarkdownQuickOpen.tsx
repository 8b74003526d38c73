import { FileText } from 'lucide-react'
import { shortcut } from '../../frame'
import { KeyCap, SearchList } from '../../ui'
import { PaletteDialog } from '../../ui/PaletteDialog'
import './quickOpen.css'
import type { RankedDoc } from './rankQuickOpenDocs'

export interface MarkdownQuickOpenProps {
  results: readonly RankedDoc[]
  query: string
  loading: boolean
  error?: string
  onQueryChange: (query: string) => void
  onPick: (doc: RankedDoc) => void
  onClose: () => void
}

export function MarkdownQuickOpen({
  results,
  query,
  loading,
  error,
  onQueryChange,
  onPick,
  onClose,
}: MarkdownQuickOpenProps) {
  const entries = results.map(doc => ({
    id: doc.path,
    label: doc.name,
    icon: <FileText />,
    detail: doc.rel.split('/').slice(0, -1).join('/'),
    chip: doc.recent ? 'recent' : undefined,
    run: () => onPick(doc),
  }))
  const noMatch = query ? 'No documents match.' : 'No markdown documents here yet.'
  return (
    <PaletteDialog title="Open a document" onClose={onClose}>
      <SearchList
        label="Documents"
        placeholder="Open a document…"
        lead={<KeyCap>{shortcut('P')}</KeyCap>}
        byPlace
        query={query}
        onQueryChange={onQueryChange}
        entries={entries}
        note={entries.length === 0 && (loading ? 'Reading your documents…' : noMatch)}
      />
      <footer className="docs-quick-open-foot">
        {error && <p role="alert">{error}</p>}
        <span>↑↓ to move</span>
        <span>↵ to open</span>
        <span>esc to close</span>
      </footer>
    </PaletteDialog>
  )
}
