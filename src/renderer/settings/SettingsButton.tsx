import { Settings } from 'lucide-react'
import { shortcut, useWorkbench } from '../frame'
import { IconButton } from '../ui'

export function SettingsButton() {
  const { dialogs } = useWorkbench()
  return (
    <IconButton
      label="Settings"
      shortcut={shortcut(',')}
      icon={<Settings />}
      onClick={() => dialogs.openSettings()}
    />
  )
}
