import { Dialog } from 'radix-ui'
import { useState } from 'react'
import { SearchList } from '../../ui'
import './palette.css'
import { useChatSearch } from './useChatSearch'
import { usePaletteEntries } from './usePaletteEntries'

/** Finds any chat, project or action from the keyboard. */
export function CommandPalette({ onClose }: { onClose: () => void }) {
  const [opener] = useState(document.activeElement)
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
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="frame-palette-scrim">
          <Dialog.Content
            className="ui-float frame-palette"
            aria-modal="true"
            aria-describedby={undefined}
            onCloseAutoFocus={event => {
              event.preventDefault()
              // A chat that was picked has the focus already.
              if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus()
            }}
          >
            <Dialog.Title hidden>Command palette</Dialog.Title>
            <SearchList
              label="Results"
              placeholder="Search chats, projects, actions..."
              query={query}
              onQueryChange={setQuery}
              entries={entries}
              note={error ? `The text of your chats could not be searched. ${error}` : whyEmpty}
            />
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
