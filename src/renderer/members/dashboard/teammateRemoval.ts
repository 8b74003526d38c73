/** Archiving a teammate, bringing it back, and deleting it for good. One such request runs at a time. */
import type { ArchivedTeamMember } from '../../../types'
import { deleteMemberDrafts } from '../../chat/composer/drafts/memberDrafts'
import { perWindow } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { plainErrorText, saveErrorText } from '../../ui/plainErrorText'
import { teammatesOf } from '../teammates'
import { teamScreenOf } from '../teamScreen'
import { archiveTeammate, type OpenTasks, type TasksWent } from './teammatePanel'

export interface WorkChoice {
  taskAction: TasksWent
  target?: string
}

export const teammateRemovalOf = perWindow(workbench => {
  const { bridge, chats, navigation, projects } = workbench
  const team = teamPanelOf(workbench)
  const { state, dispatch, showMember } = teamScreenOf(workbench)
  let latestCheck: symbol | undefined

  function activeProject() {
    const { projectId } = navigation.state.getState().place
    return { projectId, projectPath: projects.find(projectId)?.path ?? '' }
  }

  /** Asks which tasks the teammate still owns. */
  async function check(slug: string): Promise<void> {
    const own = Symbol()
    latestCheck = own
    const answer = await bridge
      .previewMemberRemoval({ ...activeProject(), slug })
      .catch(error => ({ ok: false, error, tasks: [] }))
    if (latestCheck !== own) return
    if (answer.ok) dispatch({ type: 'checked', tasks: answer.tasks ?? [] })
    else
      dispatch({
        type: 'checkFailed',
        message: plainErrorText(answer.error, 'Could not check their active work.'),
      })
  }

  /** Answers whether it went well. */
  async function request(failure: string, work: () => Promise<void>): Promise<boolean> {
    if (state.getState().panel.request === 'working') return false
    dispatch({ type: 'begin' })
    try {
      await work()
      return true
    } catch (error) {
      dispatch({ type: 'error', message: saveErrorText(error, failure) })
      return false
    } finally {
      dispatch({ type: 'finish' })
    }
  }

  const change = (failure: string, send: () => Promise<{ ok: boolean; error?: string }>) =>
    request(failure, async () => {
      const { projectId } = activeProject()
      const { ok, error } = await send()
      if (!ok) throw new Error(error)
      dispatch({ type: 'cancel' })
      team.setCommandNotice(null)
      await Promise.allSettled([team.loadProjectTeam(projectId), chats.loadThreads(projectId)])
    })

  return {
    check,

    archive: (member: { slug: string; name: string }, openChoice: () => void, choice?: WorkChoice) =>
      request('Could not archive the teammate.', async () => {
        const { projectId } = activeProject()
        let tasks: OpenTasks = []
        const outcome = await archiveTeammate(
          member,
          async slug => {
            const answer = await teammatesOf(workbench).archiveTeammate(projectId, slug, choice)
            tasks = answer.tasks ?? []
            return answer
          },
          openChoice,
        )
        if (outcome.kind === 'failed') throw new Error(outcome.error)
        if (outcome.kind === 'needsChoice') return dispatch({ type: 'tasks', tasks })
        const entry = team.state
          .getState()
          .archivedByProject[projectId]?.find(({ slug }) => slug === member.slug)
        dispatch(entry ? { type: 'archived', entry, tasksWent: choice?.taskAction } : { type: 'close' })
      }),

    async restore({ archiveId, slug }: ArchivedTeamMember): Promise<void> {
      const project = activeProject()
      const failure = 'Could not restore the teammate.'
      if (!(await change(failure, () => bridge.restoreProjectMember({ ...project, archiveId }))))
        return team.setCommandNotice(state.getState().panel.error || failure)
      dispatch({ type: 'restored' })
      showMember(project.projectId, slug)
    },

    /** Carries out what the person has confirmed by typing a name. */
    async confirm(): Promise<void> {
      const { confirmation: asked } = state.getState().panel
      if (asked.kind === 'uninstall')
        await change('Could not uninstall the model.', () =>
          bridge.uninstallHomePlayer({ confirmation: asked.text.trim() }),
        )
      if (asked.kind !== 'delete') return
      const { projectId } = activeProject()
      const isDeleted = await change('Could not delete the teammate.', () =>
        bridge.deleteArchivedMember({
          ...activeProject(),
          archiveId: asked.entry.archiveId,
          confirmation: asked.text,
        }),
      )
      if (isDeleted) deleteMemberDrafts(chats, projectId, asked.entry.slug)
      // “Undo” has nobody to bring back.
      if (isDeleted && state.getState().panel.kind === 'archived')
        teamScreenOf(workbench).setDashboardOpen(false)
    },
  }
})
