import { useEffect, useRef, useState } from 'react'
import { type FeedTheme, THEME_MAX } from '../../../lib/feed/view/records'
import { useLeftByKey } from '../../ui'
import { Problem } from '../parts'

interface FeedThemeHeadlineProps {
  theme: FeedTheme
  error: string | null
  /** A feed without a goal asks for one, once. */
  autoFocus: boolean
  onSave(text: string): Promise<boolean>
}

const LABEL = 'What should the team work toward?'

/** The feed's goal, edited in place. */
export function FeedThemeHeadline({
  theme: { text, canEdit },
  error,
  autoFocus,
  onSave,
}: FeedThemeHeadlineProps) {
  const [draft, setDraft] = useState<string | null>(null)
  /** Enter and Escape remove the field, whose blur would end it again. */
  const hasEnded = useRef(false)
  const hasAsked = useRef(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const isEditing = draft !== null

  useEffect(() => {
    if (!autoFocus || !canEdit || text || hasAsked.current || document.activeElement?.matches(':read-write'))
      return
    hasAsked.current = true
    setDraft('')
  }, [autoFocus, canEdit, text])

  useEffect(() => {
    if (!isEditing) return
    hasEnded.current = false
    field.current?.focus()
    field.current?.setSelectionRange(THEME_MAX, THEME_MAX)
  }, [isEditing])

  async function end(typed: string): Promise<void> {
    if (hasEnded.current) return
    hasEnded.current = true
    const words = typed.trim().slice(0, THEME_MAX)
    setDraft(null)
    if (words && words !== text && !(await onSave(words))) setDraft(words)
  }

  useLeftByKey(field, () => end(draft ?? ''))

  return (
    <div className="feed-theme">
      {isEditing ? (
        <textarea
          ref={field}
          rows={1}
          value={draft}
          maxLength={THEME_MAX}
          placeholder={LABEL}
          aria-label={LABEL}
          onChange={({ target }) => setDraft(target.value.replace(/[\r\n]+/g, ' '))}
          // If the field is still active, only the window lost the focus.
          onBlur={({ currentTarget }) => document.activeElement !== currentTarget && end(draft)}
          onKeyDown={event => {
            const { key, shiftKey } = event
            if (!(key === 'Escape' || (key === 'Enter' && !shiftKey))) return
            event.preventDefault()
            void end(key === 'Enter' ? draft : '')
          }}
        />
      ) : (
        <h1>
          {canEdit ? (
            <button
              type="button"
              title="Change the goal"
              data-empty={!text || undefined}
              onClick={() => setDraft(text)}
            >
              {text || LABEL}
            </button>
          ) : (
            text
          )}
        </h1>
      )}
      <Problem>{error}</Problem>
    </div>
  )
}
