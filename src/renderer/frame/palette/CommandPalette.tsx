import { useState } from 'react'
import { SearchList } from '../../ui'
import { PaletteDialog } from '../../ui/PaletteDialog'
import { useChatSearch } from './useChatSearch'
import { usePaletteEntries } from './usePaletteEntries'

/** Finds any chat, project or action from the keyboard. */
export function CommandPalette({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('')
  const { results, error, isSearching } = useChatSearch(query)
  const entries = usePaletteEntries(query, results).map(entry => ({
    ...entry,
    run() {
      onClose()
      entry.run()
    },
  }))
  const whyEmpty = entries.length === 0 && (isSearching ? 'Searching…' : 'No results')
  return (
    <PaletteDialog title="Command palette" onClose={onClose}>
      <SearchList
        label="Results"
        placeholder="Search chats, projects, actions..."
        query={query}
        onQueryChange={setQuery}
        entries={entries}
        note={error ? `The text of your chats could not be searched. ${error}` : whyEmpty}
      />
    </PaletteDialog>
  )
}
