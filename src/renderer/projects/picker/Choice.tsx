import type { ReactNode } from 'react'

/** One row of the picker's lists. */
export const Choice = (choice: {
  icon: ReactNode
  name: string
  detail: string
  /** It takes no press, but keeps the focus. */
  disabled: boolean
  onClick: () => void
}) => (
  <button
    type="button"
    className="projects-picker-choice"
    aria-disabled={choice.disabled}
    onClick={choice.disabled ? undefined : choice.onClick}
  >
    {choice.icon}
    <span>{choice.name}</span>
    <small>{choice.detail}</small>
  </button>
)
