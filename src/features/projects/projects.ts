/** Everything that windows ask about projects. */
import type { PageWindow } from '../../lib/security/pages'
import { type AddProjectNeeds, addProjectFeature } from './addProject'
import { type AddSuggestedFolderNeeds, addSuggestedFolderFeature } from './addSuggestedFolder'
import { type FolderAccessFeatureNeeds, folderAccessFeature } from './folderAccess'
import { type GoogleProjectNeeds, googleProjectFeature } from './googleProject'
import { type NewProjectNeeds, newProjectFeature } from './newProject'
import { type ProjectListNeeds, projectListFeature } from './projectList'
import { type ProjectSetupFeatureNeeds, projectSetupFeature } from './projectSetup'

export type ProjectsFeatureNeeds<Window extends PageWindow> = ProjectListNeeds &
  AddProjectNeeds<Window> &
  AddSuggestedFolderNeeds<Window> &
  NewProjectNeeds<Window> &
  ProjectSetupFeatureNeeds &
  Omit<FolderAccessFeatureNeeds, 'folderAccess'> &
  GoogleProjectNeeds

export function projectsFeature<Window extends PageWindow>(needs: ProjectsFeatureNeeds<Window>) {
  projectListFeature(needs)
  addProjectFeature(needs)
  addSuggestedFolderFeature(needs)
  newProjectFeature(needs)
  projectSetupFeature(needs)
  folderAccessFeature({ ...needs, ...needs.projects })
  return googleProjectFeature(needs)
}
