import { type FormEvent, useEffect, useId, useState } from 'react'
import { keptStorage } from '../../keptStorage'
import { useKeptText } from '../../keptTexts'
import { Button, TextField } from '../../ui'
import { returnFocus } from '../../ui/returnFocus'
import { ArchiveFilters } from '../ArchiveFilters'
import { Warning } from '../useRequest'
import { changeSavedIdeas, KEY, readSavedIdeas, type SavedIdea } from './savedIdeas'

export function DivoRedud() {
  const [{ ideas, alert }, setShown] = useState(readAtFirst)
  const [title, setTitle] = useKeptText('new-idea:title')
  const [notes, setNotes] = useKeptText('new-idea:notes')
  const [kept] = useKeptText(KEY)
  // After a start, the window's saved texts may load later than this screen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the storage is read again
  useEffect(() => setShown(readAtFirst()), [kept])
  const [showsArchived, setShowsArchived] = useState(false)
  const notesId = useId()
  const shown = ideas.filter(({ archived }) => archived === showsArchived)

  function store(change: (ideas: SavedIdea[]) => SavedIdea[]): boolean {
    try {
      setShown({ ideas: changeSavedIdeas(keptStorage, change) })
      return true
    } catch {
      setShown({ ideas, alert: 'Could not save ideas. Try again.' })
      return false
    }
  }

  function capture(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    if (!title.trim()) return setShown({ ideas, alert: 'Enter an idea title.' })
    const idea = {
      id: crypto.randomUUID(),
      title: title.trim(),
      notes,
      archived: false,
      createdAt: Date.now(),
    }
    if (!store(stored => [idea, ...stored])) return
    setTitle('')
    setNotes('')
    setShowsArchived(false)
    event.currentTarget.querySelector('input')?.focus()
  }

  return (
    <div className="apps-page" data-narrow="" data-divo-redud="">
      <form className="apps-card" noValidate onSubmit={capture}>
        <TextField
          label="Idea title"
          placeholder="What’s on your mind?"
          required
          value={title}
          onChange={event => setTitle(event.target.value)}
        />
        <div className="apps-form-fields">
          <div>
            <label htmlFor={notesId}>Notes (optional)</label>
            <textarea
              id={notesId}
              className="apps-input"
              rows={3}
              value={notes}
              onChange={event => setNotes(event.target.value)}
            />
          </div>
        </div>
        <div className="apps-row">
          <Button look="primary" type="submit" disabled={!title.trim()}>
            Capture idea
          </Button>
        </div>
      </form>
      <Warning>{alert}</Warning>
      <ArchiveFilters
        label="Idea filters"
        currentLabel="Inbox"
        entries={ideas}
        showsArchived={showsArchived}
        onChange={setShowsArchived}
      />
      {shown.length === 0 && !alert && (
        <p className="apps-empty">{showsArchived ? 'No archived ideas' : 'No ideas yet'}</p>
      )}
      <ul className="apps-entries">
        {shown.map(idea => (
          <Idea
            key={idea.id}
            idea={idea}
            onChange={change =>
              store(stored => stored.map(each => (each.id === idea.id ? { ...each, ...change } : each)))
            }
          />
        ))}
      </ul>
    </div>
  )
}

function readAtFirst(): { ideas: SavedIdea[]; alert?: string } {
  try {
    return { ideas: readSavedIdeas(keptStorage) }
  } catch {
    return { ideas: [], alert: 'Could not read saved ideas.' }
  }
}

interface IdeaProps {
  idea: SavedIdea
  /** Returns false if it couldn't be saved. */
  onChange: (change: Partial<SavedIdea>) => boolean
}

function Idea({ idea: { id, title, notes, archived }, onChange }: IdeaProps) {
  const [draft, setDraft] = useState<string>()
  const isEditing = draft !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: a button that goes, with the form or the row, takes the focus along
  useEffect(() => returnFocus, [isEditing])
  return (
    <li data-idea-id={id}>
      <div className="apps-entry">
        <h3>{title}</h3>
        {notes && !isEditing && <p>{notes}</p>}
      </div>
      <div className="apps-row">
        <Button look="quiet" size="small" disabled={isEditing} onClick={() => setDraft(notes)}>
          Edit notes
        </Button>
        <Button look="quiet" size="small" onClick={() => onChange({ archived: !archived })}>
          {archived ? 'Unarchive' : 'Archive'}
        </Button>
      </div>
      {isEditing && (
        <form
          className="apps-group"
          onSubmit={event => {
            event.preventDefault()
            if (onChange({ notes: draft })) setDraft(undefined)
          }}
        >
          <textarea
            className="apps-input"
            aria-label={`Notes for ${title}`}
            rows={4}
            ref={goOnAtEnd}
            value={draft}
            onChange={event => setDraft(event.target.value)}
          />
          <div className="apps-row">
            <Button type="submit">Save notes</Button>
            <Button look="quiet" onClick={() => setDraft(undefined)}>
              Cancel
            </Button>
          </div>
        </form>
      )}
    </li>
  )
}

function goOnAtEnd(notes: HTMLTextAreaElement | null): void {
  notes?.focus()
  notes?.setSelectionRange(notes.value.length, notes.value.length)
}
