import { ChevronDown, ChevronRight, Cloud, Folder } from 'lucide-react'
import type { Project } from '../../types'
import './projectKindIcon.css'

/** Where a project lives. In a row that folds, it turns into a chevron under the pointer. */
export const ProjectKindIcon = ({
  project: { kind },
  collapsed,
}: {
  project: Project
  collapsed?: boolean
}) => (
  <span className="projects-kind" data-kind={kind} data-folds={collapsed === undefined ? undefined : ''}>
    {kind === 'cloud' ? <Cloud /> : <Folder />}
    {collapsed !== undefined && (collapsed ? <ChevronRight /> : <ChevronDown />)}
  </span>
)
