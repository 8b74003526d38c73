import { Menu } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { IconButton } from '../ui'
import { useWorkbench } from './workbench/useWorkbench'

export function ApplicationMenuButton() {
  const { bridge } = useWorkbench()
  const [isOpen, setOpen] = useState(false)

  function open({ currentTarget, detail: clicks }: MouseEvent) {
    const { right, bottom } = currentTarget.getBoundingClientRect()
    setOpen(true)
    void bridge
      .showApplicationMenu({ x: right, y: bottom + 4, fromKeyboard: clicks === 0 })
      .finally(() => setOpen(false))
  }

  return (
    <IconButton
      label="Application menu"
      shortcut="F10"
      icon={<Menu />}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      tooltipSide="bottom"
      // The focus stays in the field that "Edit" is to act on.
      onMouseDown={event => event.preventDefault()}
      onClick={open}
    />
  )
}
