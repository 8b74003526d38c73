import { useEffect, useRef } from 'react'
import './nameField.css'

export interface NameFieldProps {
  label: string
  name: string
  /** Hears a changed name. When it throws, the field stays and says so. */
  onRename: (name: string) => void
  onEnd: () => void
}

/** Takes the place of a name while it is edited. Enter and leaving the field keep the new name, Escape the old one. */
export function NameField({ label, name, onRename, onEnd }: NameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const hasEnded = useRef(false)
  const writingIn = useRef<HTMLElement | null>(null)
  useEffect(() => {
    writingIn.current = document.activeElement!.closest<HTMLElement>('[contenteditable="true"], textarea')
    field.current?.focus()
    field.current?.select()
  }, [])

  function end(input: HTMLInputElement, typed: string, isByKey: boolean): void {
    if (hasEnded.current) return
    try {
      if (typed !== name) onRename(typed)
    } catch {
      input.setCustomValidity('This name could not be saved.')
      if (isByKey) return void input.reportValidity()
    }
    hasEnded.current = true
    const holder = input.parentElement
    onEnd()
    // Focus goes back to the text that the person was writing, or else to the named element.
    if (isByKey)
      requestAnimationFrame(() =>
        (writingIn.current ?? holder?.querySelector('button'))?.focus({ preventScroll: true }),
      )
  }

  return (
    <input
      ref={field}
      className="ui-name-field"
      aria-label={label}
      defaultValue={name}
      spellCheck={false}
      onBlur={({ currentTarget }) => {
        // Otherwise only the window has lost the focus, and the person goes on here.
        if (document.activeElement !== currentTarget) end(currentTarget, currentTarget.value, false)
      }}
      onKeyDown={({ key, currentTarget }) => {
        if (key === 'Enter') end(currentTarget, currentTarget.value, true)
        if (key === 'Escape') end(currentTarget, name, true)
      }}
    />
  )
}
