import type { Workbench } from '../frame'

/** For a signed-in person without a project: their business's workspace, or else one of their own. */
export async function openCloudWorkspace({
  bridge,
  dialogs,
  listActions,
  projects,
}: Workbench): Promise<void> {
  const business = await bridge.bootstrapCloudProject()
  const { project, threadId, reason, error } =
    business.reason === 'no_business_workspace' ? await bridge.bootstrapPersonalProject() : business
  if (reason === 'multiple_workspaces') return dialogs.open('projectPicker')
  // Another window was quicker.
  if (reason === 'projects_exist') return projects.load()
  if (!project) throw new Error(error)
  await listActions.showAdded(project)
  if (threadId) listActions.openChat(project.id, threadId)
}
