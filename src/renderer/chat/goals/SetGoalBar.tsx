import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { LinkedTaskState } from '../../../types'
import { Button } from '../../ui'
import { GoalTextBox } from './GoalTextBox'

interface SetGoalBarProps {
  memberName?: string
  linkedTask?: Pick<LinkedTaskState, 'taskRef' | 'title'>
  onSubmit: (objective: string) => void
}

export function SetGoalBar({ memberName, linkedTask, onSubmit }: SetGoalBarProps) {
  /** Nothing while the form is closed. */
  const [text, setText] = useState<string>()
  const opener = useRef<HTMLButtonElement>(null)
  const chip = <span className="chat-bar-chip">Set goal</span>
  if (text === undefined)
    return (
      <button
        ref={opener}
        type="button"
        className="chat-bar"
        data-codex-set-goal-button=""
        onClick={() => setText('')}
      >
        {chip}
        <span className="chat-bar-words">Give this chat an outcome</span>
        <span className="chat-goal-aside" data-wide-only="">
          {linkedTask?.taskRef || linkedTask?.title || memberName}
        </span>
      </button>
    )

  const objective = text.trim()
  function close(): void {
    flushSync(() => setText(undefined))
    opener.current?.focus()
  }
  function submit(): void {
    if (!objective) return
    onSubmit(objective)
    setText(undefined)
  }
  return (
    <form
      className="chat-goal-form"
      data-codex-set-goal-inline=""
      onKeyDown={({ key }) => key === 'Escape' && close()}
    >
      <header className="chat-bar">
        {chip}
        <strong className="chat-bar-words">{memberName ? `Goal for ${memberName}` : 'New goal'}</strong>
        <Button size="small" look="quiet" onClick={close}>
          Close
        </Button>
      </header>
      <GoalTextBox
        autoFocus
        aria-label="New goal"
        rows={2}
        value={text}
        onChange={setText}
        onSubmit={submit}
      />
      <Button size="small" look="primary" disabled={!objective} onClick={submit}>
        Start goal
      </Button>
    </form>
  )
}
