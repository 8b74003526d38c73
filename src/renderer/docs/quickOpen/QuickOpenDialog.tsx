import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { MarkdownQuickOpen } from './MarkdownQuickOpen'
import { quickOpenOf } from './quickOpen'
import { rankQuickOpenDocs } from './rankQuickOpenDocs'

export function QuickOpenDialog({ onClose }: { onClose: () => void }) {
  const { state, pick } = quickOpenOf(useWorkbench())
  const { files, recents, isLoading, error } = useStore(state)
  const [query, setQuery] = useState('')
  const results = useMemo(() => rankQuickOpenDocs(query, files, recents), [query, files, recents])
  return (
    <MarkdownQuickOpen
      results={results}
      query={query}
      loading={isLoading}
      error={error}
      onQueryChange={setQuery}
      onPick={({ path }) => pick(path)}
      onClose={onClose}
    />
  )
}
