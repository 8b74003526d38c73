import { ListTodo, Paperclip, Plus } from 'lucide-react'
import { IconButton, Menu, MenuItem } from '../../../ui'

export interface AttachMenuProps {
  onAttach?: () => void
  /** Makes a task of the message. */
  onTask?: () => void
  disabled?: boolean
}

export function AttachMenu({ onAttach, onTask, disabled }: AttachMenuProps) {
  if (!onTask)
    return (
      onAttach && <IconButton label="Attach files" icon={<Plus />} onClick={onAttach} disabled={disabled} />
    )
  return (
    <Menu side="top" trigger={<IconButton label="Add to message" icon={<Plus />} disabled={disabled} />}>
      {onAttach && (
        <MenuItem icon={<Paperclip />} onSelect={onAttach}>
          Attach files
        </MenuItem>
      )}
      <MenuItem icon={<ListTodo />} onSelect={onTask}>
        Send as task
      </MenuItem>
    </Menu>
  )
}
