import { Plus } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { useStore } from 'zustand'
import { Row } from '../../settings'
import { Button, TextField } from '../../ui'
import './lending.css'
import type { Lending, TaskTexts } from './lending'

export function NewTask({ lending }: { lending: Lending }) {
  const { view, action, newTask: texts } = useStore(lending.state)
  const setTexts = (newTask?: TaskTexts) => lending.state.setState({ newTask })
  // Text from an earlier visit doesn't take the focus: the settings would open scrolled to their end.
  const [takesFocus, setTakesFocus] = useState(false)
  const instructionsId = useId()
  const pending = view?.pendingCreation
  const isSending = action === 'create'

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (await lending.create(pending ? undefined : texts)) setTexts(undefined)
  }

  if (pending)
    return (
      <Row
        dot="warning"
        title={pending.title}
        detail="The business has not confirmed this new task. Sending it again makes no second one."
        controls={
          <Button busy={isSending} onClick={send}>
            Send again
          </Button>
        }
      />
    )
  if (!texts)
    return (
      <div className="home-player-new-task">
        <Button
          size="small"
          look="quiet"
          icon={<Plus />}
          onClick={() => {
            setTakesFocus(true)
            setTexts({ title: '', description: '' })
          }}
        >
          New task
        </Button>
      </div>
    )
  return (
    <form className="home-player-new-task" onSubmit={send}>
      <TextField
        label="Title"
        autoFocus={takesFocus}
        maxLength={200}
        value={texts.title}
        onChange={({ target }) => setTexts({ ...texts, title: target.value })}
      />
      <div className="ui-text-field">
        <label htmlFor={instructionsId}>Instructions</label>
        <span className="ui-text-field-box">
          <textarea
            id={instructionsId}
            rows={3}
            maxLength={16_000}
            value={texts.description}
            onChange={({ target }) => setTexts({ ...texts, description: target.value })}
          />
        </span>
      </div>
      <footer>
        <Button
          type="submit"
          look="primary"
          busy={isSending}
          disabled={!texts.title.trim() || !texts.description.trim() || (action && !isSending)}
        >
          Add task
        </Button>
        <Button look="quiet" onClick={() => setTexts(undefined)}>
          Cancel
        </Button>
      </footer>
    </form>
  )
}
