import { useEffect, useReducer, useRef, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import type { CloudWorkspace, Project } from '../../../types'
import { useWorkbench } from '../../frame'
import { projectStartMessage } from '../../onboarding/messages'
import { saveErrorText } from '../../ui/plainErrorText'
import { firstPickerState, type PickerAction, pickerReducer } from './pickerState'

/** The ways to a project besides the folder search: the system's picker, a new folder, a cloud workspace. */
export function usePicker(onAdded: (project: Project) => Promise<void>) {
  const { bridge, chats, projects } = useWorkbench()
  const [state, dispatch] = useReducer(pickerReducer, firstPickerState)
  const [failure, setFailure] = useState('')
  const attempts = useRef(0)

  useEffect(() => {
    bridge
      .listCloudWorkspaces()
      .then(({ workspaces, error = '' }) => dispatch({ type: 'loaded', workspaces, error }))
      .catch(error => dispatch({ type: 'loadFailed', error: messageOf(error) }))
      .finally(() => dispatch({ type: 'loadFinished' }))
  }, [bridge])

  /** The work answers nothing when the person thinks better of it. */
  async function add(
    start: PickerAction,
    finish: PickerAction,
    work: () => Promise<Project | null | undefined>,
  ) {
    setFailure('')
    dispatch(start)
    try {
      const project = await work()
      const isNew = start.type === 'startCreate'
      if (project && isNew) projects.noteCreated(project.id)
      if (project) await onAdded(project)
      if (project && isNew) chats.newThread(project.id, undefined, [projectStartMessage(project.name)])
    } catch (error) {
      setFailure(saveErrorText(error, 'The project could not be added. Try again.'))
    }
    dispatch(finish)
  }

  return {
    ...state,
    /** Why the last project couldn't be added. */
    failure,
    openLocal: () => dispatch({ type: 'openLocal' }),
    closeLocal: () => dispatch({ type: 'closeLocal' }),

    addLocal: () =>
      add({ type: 'startLocal', attempt: ++attempts.current }, { type: 'localFinished' }, async () => {
        const project = await bridge.addProject()
        if (project) dispatch({ type: 'localSucceeded' })
        return project
      }),

    createLocal: (name: string) =>
      add({ type: 'startCreate', attempt: ++attempts.current }, { type: 'createFinished' }, async () => {
        const { ok, status, project, error } = await bridge.createLocalProjectWithNuvro({
          name: name || undefined,
        })
        if (!ok && status !== 'canceled') throw new Error(error || 'Could not create the project.')
        return project
      }),

    addCloud: (workspace: CloudWorkspace) =>
      add(
        { type: 'startCloud', attempt: ++attempts.current, id: workspace.id },
        { type: 'cloudFinished' },
        async () => {
          const project = await bridge.addCloudProject(workspace)
          if (!project) throw new Error('Could not add that workspace.')
          return project
        },
      ),
  }
}
