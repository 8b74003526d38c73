import type { CSSProperties } from 'react'

/** The same name always gets the same colour. */
export function CrmPersonInitials({ name, size = 'small' }: { name: string; size?: 'small' | 'large' }) {
  const letters = name.replace(/@.*/, '').match(/(?<!\p{L})\p{L}/gu) ?? ['?']
  const hue = [...name].reduce((hue, letter) => (hue * 31 + letter.charCodeAt(0)) % 360, 0)
  return (
    <span
      className="integrations-crm-initials"
      data-size={size}
      style={{ '--hue': hue } as CSSProperties}
      aria-hidden="true"
    >
      {letters[0]}
      {letters.length > 1 && letters.at(-1)}
    </span>
  )
}
