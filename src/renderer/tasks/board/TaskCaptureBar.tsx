import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { hasText } from '../../../lib/base/json/fields'
import { oneLine } from '../../../lib/base/text/plainText'
import { usePlace, useWorkbench } from '../../frame'
import { keptTexts, useKeptText } from '../../keptTexts'
import { Button, Menu, MenuChoice, MenuChoices, TextField } from '../../ui'
import { isFocusFree } from '../../ui/isFocusFree'
import { useBoardSession, useBoardState } from './boardContext'

const KEPT_AS = 'task-idea'

/** Ideas that wait for the one before them to be saved, in their order. */
const waiting = new Set<{ text: string }>()

/** When the window closes. What is half typed is the last of them. */
function putBackWaiting(): void {
  // When several windows close, this one may not know yet what another has put back.
  if (waiting.size === 0) return
  putBack(...Array.from(waiting, ({ text }) => text), keptTexts.read(KEPT_AS))
  waiting.clear()
}

const putBack = (...ideas: string[]) => keptTexts.write(KEPT_AS, ideas.filter(hasText).join('; '))

/** Files a rough idea as a task. It stays mounted while hidden, so that the choices outlast a change of mode. */
export function TaskCaptureBar({ hidden }: { hidden: boolean }) {
  const { board } = useBoardSession()
  const listed = useStore(useWorkbench().projects.state, ({ list }) => list)
  const activeId = usePlace(place => place.projectId)
  const isBusy = useBoardState(state => state.creating > 0)
  const [text, setText] = useKeptText(KEPT_AS)
  const [tag, setTag] = useState('')
  const [chosenId, setChosenId] = useState('')
  const inputId = useId()
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (!hidden && isFocusFree()) field.current?.focus()
  }, [hidden])
  const projects = listed?.filter(({ path }) => path) ?? []
  const project = projects.find(({ id }) => id === (chosenId || activeId)) ?? projects[0]

  /** Clears the field for the next idea at once, and puts back one that couldn't be saved. */
  function add(): void {
    if (!project || !text.trim()) return
    setText('')
    const idea = { text }
    waiting.add(idea)
    window.addEventListener('pagehide', putBackWaiting)
    const mayBegin = () => waiting.delete(idea)
    const onFailed = () => putBack(text, keptTexts.read(KEPT_AS))
    void board.createTaskFromCapture({ project, text, tag, mayBegin, onFailed })
  }
  function onKeyDown({ key, shiftKey }: KeyboardEvent): void {
    if (key === 'Enter' && !shiftKey) add()
  }

  if (hidden) return null
  return (
    <div className="tasks-bar tasks-capture">
      <label htmlFor={inputId}>Capture</label>
      <TextField
        id={inputId}
        label="Capture"
        hidesLabel
        ref={field}
        placeholder="Drop a rough idea"
        disabled={!project}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onKeyDown}
      />
      <TextField
        className="tasks-capture-tag"
        label="Tag"
        hidesLabel
        placeholder="Tag"
        disabled={!project}
        value={tag}
        onChange={({ target }) => setTag(target.value)}
        onKeyDown={onKeyDown}
      />
      {project && projects.length > 1 && (
        <Menu
          align="end"
          trigger={
            <Button look="quiet" icon={<ChevronDown />} title="The project that gets the task">
              {oneLine(project.name, 18)}
            </Button>
          }
        >
          <MenuChoices value={project.id} onChange={setChosenId}>
            {projects.map(({ id, name }) => (
              <MenuChoice key={id} value={id}>
                {name}
              </MenuChoice>
            ))}
          </MenuChoices>
        </Menu>
      )}
      <Button disabled={!text.trim() || !project} onClick={add}>
        {isBusy && !text ? 'Saving' : 'Add'}
      </Button>
    </div>
  )
}
