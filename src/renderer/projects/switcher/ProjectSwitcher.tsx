import { Check, ChevronsUpDown, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'
import type { Project } from '../../../types'
import { shortcut, useActiveProject, useIsDialogOpen, useWorkbench } from '../../frame'
import { Button, Popover, SearchList } from '../../ui'
import { ProjectKindIcon } from '../ProjectKindIcon'
import './projectSwitcher.css'
import { noteRecentProject, recentProjectIds } from './recentProjects'

export const SWITCHER_KEYS = shortcut('P', { shift: true })

/** Names the project that the person is in, and leads to the others. */
export function ProjectSwitcher() {
  const { dialogs } = useWorkbench()
  const project = useActiveProject()
  const isOpen = useIsDialogOpen('projectSwitcher')
  const [isByButton, setByButton] = useState(false)
  const projectId = project?.id
  useEffect(() => {
    if (projectId) noteRecentProject(projectId)
  }, [projectId])
  useEffect(() => {
    if (!isOpen) setByButton(false)
  }, [isOpen])
  if (!project) return null
  return (
    <Popover
      label="Switch project"
      align="end"
      className="projects-switcher"
      open={isOpen}
      onOpenChange={opens => {
        setByButton(opens)
        dialogs[opens ? 'open' : 'close']('projectSwitcher')
      }}
      trigger={
        <Button
          look="quiet"
          className="projects-switcher-button"
          data-project-switcher="trigger"
          aria-label={`Switch project. Current project: ${project.name}`}
          title={`Switch project · ${SWITCHER_KEYS}`}
          icon={<ChevronsUpDown />}
        >
          {project.name}
        </Button>
      }
    >
      <ProjectChoices current={project} recentFirst={!isByButton} />
    </Popover>
  )
}

/** By key, the project that the person was in before comes first: Enter leads back to it. By button, the order is the sidebar's. */
function ProjectChoices({ current, recentFirst }: { current: Project; recentFirst: boolean }) {
  const { dialogs, listActions, projects } = useWorkbench()
  const list = useStore(projects.state, state => state.list) ?? []
  const [query, setQuery] = useState('')
  const [recentIds] = useState(() => (recentFirst ? recentProjectIds().filter(id => id !== current.id) : []))
  const recent = recentIds.flatMap(id => list.find(project => project.id === id) ?? [])
  const entries = [...new Set([...recent, ...list])]
    .filter(({ name }) => spelledAsTyped(name).includes(spelledAsTyped(query.trim())))
    .map(project => ({
      id: project.id,
      label: project.name,
      icon: <ProjectKindIcon project={project} />,
      mark: project.id === current.id && <Check role="img" aria-label="Current" />,
      run() {
        dialogs.close('projectSwitcher')
        listActions.openProject(project.id)
      },
    }))
  return (
    <>
      <SearchList
        label="Projects"
        placeholder="Switch to…"
        query={query}
        onQueryChange={setQuery}
        entries={entries}
        note={entries.length === 0 && 'No match'}
      />
      <footer>
        <Button look="quiet" icon={<Plus />} onClick={() => dialogs.open('projectPicker')}>
          Add project
        </Button>
      </footer>
    </>
  )
}
