import { Ellipsis, SquarePen } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import type { Project } from '../../../types'
import { ProjectKindIcon } from '../../projects/ProjectKindIcon'
import { NameField } from '../../ui'
import { useWorkbench } from '../workbench/useWorkbench'
import type { DropTarget } from './projectOrder'
import { menuPoint, RowButton } from './RowButton'
import { sidebarTreeOf } from './sidebarTree'

interface ProjectRowProps {
  project: Project
  isExpanded: boolean
  isActive: boolean
  isRenaming: boolean
  isDragged: boolean
  hasMenu: boolean
  /** The project that is being dragged would land here. */
  drop?: DropTarget['position']
}

export const ProjectRow = memo(function ProjectRow({
  project,
  isExpanded,
  isActive,
  isRenaming,
  isDragged,
  hasMenu,
  drop,
}: ProjectRowProps) {
  const workbench = useWorkbench()
  const tree = sidebarTreeOf(workbench)
  const { id, name } = project
  const openMenu = (event: MouseEvent) =>
    tree.state.setState({ menu: { projectId: id, ...menuPoint(event) } })
  return (
    <div className="frame-project" data-project-row="true" data-project-row-id={id} data-drop={drop}>
      <div
        className="frame-row"
        data-current={isActive || undefined}
        data-menu={hasMenu || undefined}
        data-dragged={isDragged || undefined}
      >
        {isRenaming ? (
          <NameField
            label="Project name"
            name={name}
            onRename={typed => typed.trim() && tree.attempt(workbench.projects.rename(id, typed.trim()))}
            onEnd={() => tree.state.setState({ renamingId: undefined })}
          />
        ) : (
          <>
            <button
              type="button"
              className="frame-row-main"
              title={isExpanded ? 'Hide threads' : 'Show threads'}
              aria-expanded={isExpanded}
              onClick={() => tree.setExpanded(id, !isExpanded)}
              onContextMenu={openMenu}
            >
              <ProjectKindIcon project={project} collapsed={!isExpanded} />
              <span className="frame-row-label">{name}</span>
            </button>
            <RowButton title="More" aria-haspopup="menu" onClick={openMenu}>
              <Ellipsis />
            </RowButton>
            <RowButton title={`New chat in ${name}`} onClick={() => workbench.chats.newChat(id)}>
              <SquarePen />
            </RowButton>
          </>
        )}
      </div>
    </div>
  )
})
