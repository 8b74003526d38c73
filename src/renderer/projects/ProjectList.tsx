import { FolderPlus } from 'lucide-react'
import type { Project, ThreadSummary } from '../../types'
import type { ThreadStatus } from '../chat/helpers'
import { Button, ScrollArea } from '../ui'
import { ProjectSection } from './ProjectSection'
import './projectList.css'

export interface ProjectListProps extends ProjectActions, ChatRowActions {
  projects: readonly Project[]
  /** By project id. The chats of a project without an entry haven't been read yet. */
  chats: Readonly<Record<string, readonly ThreadSummary[]>>
  statuses: Readonly<Record<string, ThreadStatus>>
  activeProjectId: string
  activeThreadId: string
  isAdding: boolean
  onAdd: () => void
}

export interface ProjectActions {
  /** The person wants to see the project's chats, and they haven't been read yet. */
  onExpand: (projectId: string) => void
  onNewChat: (projectId: string) => void
  onShowFolder: (projectId: string) => void
  onRemove: (project: Project) => void
}

export interface ChatRowActions {
  onOpenChat: (chat: ThreadSummary) => void
  onArchiveChat: (chat: ThreadSummary, isArchived: boolean) => void
  onRemoveChat: (chat: ThreadSummary) => void
}

/** The person's folders, each with its chats. */
export const ProjectList = ({
  projects,
  chats,
  activeProjectId,
  isAdding,
  onAdd,
  ...section
}: ProjectListProps) => (
  <nav className="projects-list" aria-label="Projects and chats">
    <ScrollArea className="projects-list-rows">
      {projects.map(project => (
        <ProjectSection
          key={project.id}
          {...section}
          project={project}
          chats={chats[project.id]}
          isActive={project.id === activeProjectId}
        />
      ))}
    </ScrollArea>
    <Button look="quiet" icon={<FolderPlus />} busy={isAdding} onClick={onAdd}>
      Add a folder
    </Button>
  </nav>
)
