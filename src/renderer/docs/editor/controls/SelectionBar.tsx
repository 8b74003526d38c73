import {
  BetweenHorizontalEnd,
  BetweenVerticalEnd,
  Bold,
  FoldHorizontal,
  FoldVertical,
  Italic,
  Link,
  MessageCircleQuestion,
  Strikethrough,
  Trash2,
} from 'lucide-react'
import { useEffect, useState } from 'react'
import { shortcut } from '../../../frame/navigation/shortcutNames'
import { IconButton } from '../../../ui'
import { askAboutPassage } from '../blocks/askAboutPassage'
import { lineAt, rangeIn } from '../editing/caret'
import { toggleMark } from '../editing/keys'
import { canBecomeLink, promptForLink } from '../editing/marks'
import * as tables from '../editing/tables'
import type { Surface } from '../surface'
import { Floating } from './Floating'

type Subject = Range | HTMLTableCellElement

const MARKS = [
  { mark: 'bold', label: 'Bold', icon: <Bold />, key: 'B' },
  { mark: 'italic', label: 'Italic', icon: <Italic />, key: 'I' },
  { mark: 'strikeThrough', label: 'Strikethrough', icon: <Strikethrough />, key: '⇧X' },
] as const

const TABLE_EDITS = [
  { label: 'Add a row below', icon: <BetweenHorizontalEnd />, change: tables.addRowBelow },
  { label: 'Add a column to the right', icon: <BetweenVerticalEnd />, change: tables.addColumnAfter },
  { label: 'Remove this row', icon: <FoldVertical />, change: tables.removeRow, can: tables.canRemoveRow },
  {
    label: 'Remove this column',
    icon: <FoldHorizontal />,
    change: tables.removeColumn,
    can: tables.canRemoveColumn,
  },
  { label: 'Remove the table', icon: <Trash2 />, change: tables.removeTable },
]

/** What can be done with the selected words, or with the table that the caret is in. */
export function SelectionBar({ surface }: { surface: Surface }) {
  const { root } = surface
  const [subject, setSubject] = useSubject(root)
  if (!subject) return null
  const isText = subject instanceof Range
  return (
    <Floating
      root={root}
      rectangle={() =>
        (isText ? subject : (subject.closest('[data-md-table]') ?? subject)).getBoundingClientRect()
      }
      side="top"
      align={isText ? 'center' : 'end'}
      label={isText ? 'Format' : 'Table'}
      role="toolbar"
      className="docs-selection-bar"
      onEscape={() => setSubject(undefined)}
    >
      {isText ? (
        <>
          {MARKS.map(({ mark, key, ...button }) => (
            <IconButton
              key={mark}
              {...button}
              shortcut={shortcut(key)}
              pressed={document.queryCommandState(mark)}
              onClick={() => toggleMark(surface, mark)}
            />
          ))}
          <IconButton
            label="Link"
            icon={<Link />}
            shortcut={shortcut('K')}
            disabled={!canBecomeLink(root, subject)}
            onClick={() => promptForLink(surface)}
          />
          <IconButton
            label="Ask about this"
            icon={<MessageCircleQuestion />}
            onClick={() => askAboutPassage(surface)}
          />
        </>
      ) : (
        TABLE_EDITS.map(({ change, can, ...button }) => (
          <IconButton
            key={button.label}
            {...button}
            size="small"
            disabled={subject.isConnected && can?.(subject) === false}
            onClick={() => surface.edit(() => change(subject))}
          />
        ))
      )}
    </Floating>
  )
}

/** Undefined while the pointer is selecting. */
function useSubject(root: HTMLElement) {
  const state = useState<Subject>()
  const [, setSubject] = state
  useEffect(() => {
    const listening = new AbortController()
    let isSelecting = false
    const look = () => setSubject(isSelecting ? undefined : subjectIn(root))
    const onPointer = ({ type }: Event) => {
      isSelecting = type === 'pointerdown'
      if (!isSelecting) look()
    }
    root.addEventListener('pointerdown', onPointer, listening)
    root.addEventListener('input', look, listening)
    root.addEventListener('focusout', () => setSubject(undefined), listening)
    document.addEventListener('pointerup', onPointer, listening)
    document.addEventListener('pointercancel', onPointer, listening)
    document.addEventListener('selectionchange', look, listening)
    return () => listening.abort()
  }, [root])
  return state
}

function subjectIn(root: HTMLElement): Subject | undefined {
  const range = root.contains(document.activeElement) ? rangeIn(root) : undefined
  const line = range && lineAt(root, range.startContainer)
  if (!range || !line?.isContentEditable || line.matches('pre, [data-md-block-prompt]')) return
  if (!range.collapsed) return range.toString() ? range.cloneRange() : undefined
  if (line instanceof HTMLTableCellElement) return line
}
