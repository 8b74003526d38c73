import { Trees } from 'lucide-react'
import { SidebarNavRow, useActiveProject, useWorkbench } from '../frame'
import { hasWorld, localWorldOf, useLocalWorld } from './useLocalWorld'

export function WorldNavRow() {
  const { openWorld } = localWorldOf(useWorkbench())
  const isOpen = useLocalWorld() !== undefined
  if (!hasWorld(useActiveProject())) return null
  return (
    <SidebarNavRow
      icon={<Trees />}
      label="World"
      navKey="world"
      active={isOpen}
      uncovers
      onClick={() => openWorld({ docked: true })}
    />
  )
}
