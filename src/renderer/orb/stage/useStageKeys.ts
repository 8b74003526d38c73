import { useEffect, useRef } from 'react'
import type { Stage } from './model/stage'
import { onStageKey } from './model/stageKeys'

const TAKES_TEXT = 'input, textarea, [contenteditable]'
const HAS_OWN_KEYS = `${TAKES_TEXT}, button, select, a, ${[
  'button',
  'combobox',
  'listbox',
  'option',
  'menu',
  'dialog',
]
  .map(role => `[role="${role}"]`)
  .join(', ')}`

/** Listens on the whole document. Returns refs for the elements between which the focus moves. */
export function useStageKeys(stage: Stage) {
  const floor = useRef<HTMLElement>(null)
  const orb = useRef<HTMLButtonElement>(null)
  const input = useRef<HTMLInputElement>(null)

  useEffect(() => {
    function listen(event: KeyboardEvent): void {
      const { defaultPrevented, metaKey, ctrlKey, altKey, isComposing, target } = event
      if (defaultPrevented || metaKey || ctrlKey || altKey || isComposing) return
      if (target instanceof Element && target.closest(HAS_OWN_KEYS)) return
      const outcome = onStageKey(stage, event.key)
      if (outcome) event.preventDefault()
      if (outcome === 'typed') input.current?.focus()
      if (outcome === 'folded') orb.current?.focus()
    }
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [stage])

  // The button that led here would keep the keys, and a closing menu gives the focus back to it. So the stage holds the
  // focus until the person moves it.
  useEffect(() => {
    const untouched = new AbortController()
    const until = { signal: untouched.signal, capture: true }
    function takeFocus(): void {
      const holder = document.activeElement
      const ledHere =
        holder === document.body || holder?.matches('button:not([role$="dialog"] *, .orb-stage *)')
      if (ledHere) floor.current?.focus()
    }
    takeFocus()
    document.addEventListener('focusin', takeFocus, until)
    for (const type of ['keydown', 'pointerdown'])
      document.addEventListener(type, () => untouched.abort(), until)
    return () => untouched.abort()
  }, [])

  return { floor, orb, input }
}
