import { X } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { IconButton } from '../../../ui'
import './side.css'

interface SideSheetProps {
  title: string
  onClose: () => void
  children: ReactNode
}

/** Beside the grid, or over it if there is no room. When it closes, the focus returns to what opened it. */
export function SideSheet({ title, onClose, children }: SideSheetProps) {
  const [opener] = useState(() => document.activeElement as HTMLElement | null)
  useEffect(
    () => () => {
      if (document.activeElement === document.body) opener?.focus({ preventScroll: true })
    },
    [opener],
  )
  return (
    <aside className="integrations-calendar-side" aria-label={title}>
      <header>
        <h2>{title}</h2>
        <IconButton label="Close" icon={<X />} size="small" onClick={onClose} />
      </header>
      {children}
    </aside>
  )
}
