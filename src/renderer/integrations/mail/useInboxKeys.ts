import { type RefObject, useEffect } from 'react'
import { bringIntoView } from './InboxList'
import type { Inbox } from './inbox'

/** Inside these elements, keys have other meanings. */
const ELSEWHERE =
  'input, textarea, select, [contenteditable], [role=dialog], [role=menu], [data-desk-chat], .frame-panel'

export const KEY_HINTS = [
  ['↑ ↓', 'Move'],
  ['Enter', 'Open'],
  ['Space', 'Read on'],
  ['E', 'Archive'],
  ['Z', 'Undo'],
  ['R', 'Reply'],
  ['C', 'Compose'],
  ['/', 'Search'],
] as const

export function useInboxKeys(inbox: Inbox, screen: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const focus = (part: string) =>
      screen.current?.querySelector<HTMLElement>(part)?.focus({ preventScroll: true })

    function turnPage(direction: 1 | -1): void {
      const sheet = screen.current?.querySelector('.integrations-inbox-sheet')
      sheet?.scrollBy(0, direction * sheet.clientHeight * 0.8)
    }

    /** If the person has scrolled away, the first key only brings the selected message back into view. */
    function isSeen(id: string): boolean {
      const { opened, rows } = inbox.state.getState()
      const list = screen.current?.querySelector('[role=listbox]')
      const index = rows.findIndex(row => row.id === id)
      return Boolean(opened) || !list || !bringIntoView(list, index)
    }

    function actionOf(
      { key, repeat, shiftKey }: KeyboardEvent,
      target?: Element,
    ): (() => unknown) | undefined {
      const { selectedId: id, opened, isComposing, query } = inbox.state.getState()
      const isOnControl = Boolean(target?.closest('button, a'))
      const move = (step: 1 | -1) => () => {
        inbox.move(step)
        // Otherwise, Enter would press the last clicked button.
        focus('[role=listbox]')
      }
      if (isComposing) return key === 'Escape' ? inbox.closeComposed : undefined
      if (key === 'ArrowDown' || key === 'j') return move(1)
      if (key === 'ArrowUp' || key === 'k') return move(-1)
      if (key === ' ' && opened && !isOnControl) return () => turnPage(shiftKey ? -1 : 1)
      // Holding a key must not empty the inbox.
      if (repeat) return undefined
      if (key === 'z') return inbox.undo
      if (key === 'c') return inbox.startComposing
      if (key === '/') return () => focus('[data-inbox-search]')
      if (key === 'Escape') return opened ? inbox.closeMessage : query ? () => inbox.search('') : undefined
      if (!id) return undefined
      if (key === 'e') return () => isSeen(id) && inbox.putAway(id, 'archive')
      if (key === '#') return () => isSeen(id) && inbox.putAway(id, 'trash')
      if (key === 'Enter' && !isOnControl) return () => inbox.read(id)
      if (key !== 'r') return undefined
      return () => {
        if (!opened) inbox.read(id)
        inbox.startReply(id)
      }
    }

    function onKey(event: KeyboardEvent) {
      const target = event.target instanceof Element ? event.target : undefined
      if (event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return
      if (target?.closest(ELSEWHERE) || !screen.current?.checkVisibility()) return
      if (document.querySelector('[aria-modal="true"]')) return
      const action = actionOf(event, target)
      if (!action) return
      event.preventDefault()
      action()
    }

    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [inbox, screen])
}
