import { type MouseEvent, useState } from 'react'
import { Button, TextField } from '../../../ui'
import './dialogue.css'
import { takeLostFocus } from '../../divuved/takeLostFocus'
import type { DialogueLine } from './dialogue'
import type { IdleEntry } from './idleMenu'
import { splitDialoguePages } from './pages'
import { useTypewriter } from './useTypewriter'

export interface DialogueBoxProps {
  line: DialogueLine
  onAnswer: (value: string | number) => void
  idleMenu?: IdleEntry[]
}

/** Needs a new `key` for each line of a conversation. The status line changes in place. */
export function DialogueBox({ line, onAnswer, idleMenu }: DialogueBoxProps) {
  const pages = splitDialoguePages(line.text)
  const [turned, setTurned] = useState({ text: line.text, to: 0 })
  const at = turned.text === line.text ? turned.to : 0
  const page = pages[at] ?? ''
  const { length, isDone, finish } = useTypewriter(page)
  const isLast = at >= pages.length - 1
  const isSaid = isDone && isLast
  // Once shown, the menu stays: news of the run must not remove it from under the pointer.
  const [wasSaid, setWasSaid] = useState(false)
  if (isSaid && !wasSaid) setWasSaid(true)
  const choices = (wasSaid && (idleMenu ?? line.choices)) || []

  function advance({ target }: MouseEvent): void {
    if ((target as Element).closest('form, [data-vr-choice]')) return
    if (!isDone) finish()
    else if (!isLast) setTurned({ text: line.text, to: at + 1 })
    else if (line.mode === 'next') onAnswer(0)
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the "▼" button, whose press arrives here
    <section
      className="apps-zero-dialogue"
      aria-label="Dialogue"
      data-vr-dialogue=""
      data-wet={line.wet || undefined}
      onClick={advance}
    >
      <div aria-live="polite" aria-atomic="true" aria-busy={!isDone}>
        <b>{line.speaker}</b>
        <p>
          {page.slice(0, length)}
          <span aria-hidden="true">{page.slice(length)}</span>
          {isSaid && line.mode === 'busy' && ' …'}
        </p>
      </div>
      {isDone && (!isLast || line.mode === 'next') && (
        <button
          type="button"
          className="apps-zero-next"
          aria-label={isLast ? 'Next' : 'More'}
          ref={takeLostFocus}
        >
          ▼
        </button>
      )}
      {choices.length > 0 && (
        <div className="apps-zero-choices">
          {choices.map(({ label, sub }, number) => (
            <button
              key={`${label}:${sub}`}
              type="button"
              className="apps-zero-choice"
              data-vr-choice={number}
              ref={number === 0 ? takeLostFocus : undefined}
              onClick={() => (idleMenu ? idleMenu[number]?.action() : onAnswer(number))}
            >
              {label}
              {sub && <small>{sub}</small>}
            </button>
          ))}
        </div>
      )}
      {isSaid && line.mode === 'text' && <AnswerField line={line} onAnswer={onAnswer} />}
    </section>
  )
}

function AnswerField({ line, onAnswer }: DialogueBoxProps) {
  const [text, setText] = useState('')
  return (
    <form
      className="apps-zero-form"
      onSubmit={event => {
        event.preventDefault()
        onAnswer(text.trim())
      }}
    >
      <TextField
        label={line.text}
        hidesLabel
        placeholder={line.placeholder}
        data-vr-input=""
        ref={takeFocusUnlessTyping}
        value={text}
        onChange={event => setText(event.target.value)}
      />
      <Button type="submit" look="primary" disabled={!text.trim()}>
        Send
      </Button>
      {line.skip && (
        <Button look="quiet" onClick={() => onAnswer('')}>
          {line.skip}
        </Button>
      )}
    </form>
  )
}

function takeFocusUnlessTyping(field: HTMLElement | null): void {
  if (!document.activeElement?.matches('input, textarea, [contenteditable]')) field?.focus()
}
