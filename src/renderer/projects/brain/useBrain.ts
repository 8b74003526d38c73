import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Bridge } from '../../../../bridge/page'
import type { Project, ProjectTeamMember, TaskProjection } from '../../../types'
import { useWorkbench } from '../../frame'
import { readTaskRow } from '../../tasks/model/readTaskRows'
import { taskChangesOf } from '../../tasks/taskChanges'
import { usePoll, useStableCallback } from '../../ui'

const RELOAD_MS = 60_000
const WIKI_INDEXES = ['nuvro/wiki/index.md', 'nuvro/wiki/README.md']

export type LocalProject = Project & { path: string }

export interface Brain {
  hasSetup: boolean
  /** Absent when there is none that can be read. */
  wikiIndexPath?: string
  projection: TaskProjection | null
  members: ProjectTeamMember[]
  /** Some of it could not be read, so the score is too low. */
  isPartial: boolean
}

/** What the project's files say; nothing until they have been read once. */
export function useBrain(project: LocalProject) {
  const workbench = useWorkbench()
  const changes = useStore(taskChangesOf(workbench), counts => counts[project.id])
  const [brain, setBrain] = useState<Brain>()
  const attempts = useRef(0)
  const reload = useStableCallback(async () => {
    const attempt = ++attempts.current
    const read = await readBrain(workbench.bridge, project)
    if (attempt === attempts.current) setBrain(read)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the tasks is a reason to read again
  useEffect(() => void reload(), [reload, changes])
  usePoll(reload, RELOAD_MS)
  return { brain, reload }
}

async function readBrain(bridge: Bridge, project: LocalProject): Promise<Brain> {
  const orNothing = () => undefined
  const indexPaths = WIKI_INDEXES.map(name => `${project.path}/${name}`)
  const [{ projection, error }, setup, members, indexes] = await Promise.all([
    readTaskRow(bridge, project),
    bridge.getProjectNuvroSetup(project.path).catch(orNothing),
    bridge.listProjectTeam(project.path).catch(orNothing),
    Promise.all(indexPaths.map(path => bridge.readFile(path).catch(orNothing))),
  ])
  return {
    hasSetup: setup?.status === 'present',
    wikiIndexPath: indexPaths.find((_, at) => indexes[at]?.content),
    projection,
    members: members ?? [],
    isPartial: Boolean(error) || !setup?.ok || !members,
  }
}
