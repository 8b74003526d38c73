import { useStore } from 'zustand'
import { Button, TextField } from '../../ui'
import type { FileBrowserModel } from '../model/fileBrowser'
import { NEW_FILE_KINDS, type NewFileKind } from '../model/fileNames'

export function NewFileForm({ browser }: { browser: FileBrowserModel }) {
  const { newFile, isWriting } = useStore(browser.state)
  if (!newFile) return null
  return (
    <form
      className="files-new"
      aria-label="New file"
      onKeyDown={({ key }) => key === 'Escape' && browser.closeNewFile()}
      onSubmit={event => {
        event.preventDefault()
        void browser.createFile()
      }}
    >
      <TextField
        label="File name"
        hidesLabel
        autoFocus
        ref={selectOnce}
        spellCheck={false}
        value={newFile.draft}
        onChange={({ target }) => browser.changeNewFile({ draft: target.value })}
      />
      <div>
        <select
          aria-label="Kind of file"
          value={newFile.fileKind}
          onChange={({ target }) => browser.changeNewFile({ fileKind: target.value as NewFileKind })}
        >
          {Object.entries(NEW_FILE_KINDS).map(([kind, { label }]) => (
            <option key={kind} value={kind}>
              {label}
            </option>
          ))}
        </select>
        <Button size="small" look="quiet" onClick={browser.closeNewFile}>
          Cancel
        </Button>
        <Button size="small" look="primary" type="submit" busy={isWriting}>
          Create
        </Button>
      </div>
    </form>
  )
}

/** At its opening. The focus may come back in the middle of a word. */
const selectOnce = (field: HTMLInputElement | null) => field?.select()
