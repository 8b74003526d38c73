import { useState } from 'react'
import { useStore } from 'zustand'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { NameField } from '../../ui'
import type { DocumentSession } from '../documentSession'

/** The file's name, which a press makes editable, and whether the file holds what is shown. */
export function DocumentTitle({ session }: { session: DocumentSession }) {
  const { path, text, savedText, readOnly, problem, notice } = useStore(session.state)
  const [isRenaming, setRenaming] = useState(false)
  const name = fileNameOf(path)
  const saveState = problem ? 'Not saved' : text !== savedText ? 'Saving…' : readOnly ? 'Read only' : 'Saved'
  return (
    <div className="docs-title">
      {isRenaming ? (
        <NameField
          label="Document name"
          name={name}
          onRename={typed => typed.trim() && void session.rename(typed.trim())}
          onEnd={() => setRenaming(false)}
        />
      ) : (
        <button
          type="button"
          aria-label={`Rename ${name}`}
          title={path}
          // Otherwise the caret wouldn't be in the text any more, and couldn't go back there.
          onMouseDown={event => event.preventDefault()}
          onClick={() => setRenaming(true)}
        >
          {name}
        </button>
      )}
      <span>{saveState}</span>
      <div role="status">{notice && <p className="ui-float">{notice}</p>}</div>
    </div>
  )
}
