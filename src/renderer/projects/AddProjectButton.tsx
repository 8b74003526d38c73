import { FolderPlus } from 'lucide-react'
import { useWorkbench } from '../frame'
import { Button } from '../ui'

/** The way on from a screen that has nothing to show without a project's folder. */
export function AddProjectButton() {
  const { dialogs } = useWorkbench()
  return (
    <Button icon={<FolderPlus />} onClick={() => dialogs.open('projectPicker')}>
      Add project
    </Button>
  )
}
