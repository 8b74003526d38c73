import { Brain } from 'lucide-react'
import { usePlace, useWorkbench } from '../../frame'
import { IconButton } from '../../ui'

export function BrainButton() {
  const { panels } = useWorkbench()
  const isOpen = usePlace(place => place.panels.includes('project-brain'))
  const hasProject = usePlace(place => place.projectId !== '')
  if (!hasProject) return null
  return (
    <IconButton
      label={isOpen ? 'Close Nuvro Intelligence' : 'Open Nuvro Intelligence'}
      icon={<Brain />}
      onClick={() => panels.toggle('project-brain')}
    />
  )
}
