import type {
  ChangedElsewhere,
  CloudComputerChoice,
  CloudFolderEvent,
  CloudFolderSyncResult,
  CloudWorkspace,
  CreateLocalProjectWithNuvroResult,
  DovuvuruStatusResult,
  FolderAccessFullDiskStatus,
  FolderAccessGrant,
  FolderSuggestion,
  LocalBusinessList,
  Project,
  ProjectNuvroSetupResult,
  ProjectNuvroSetupStatus,
  Result,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

type FolderAccess = Result<{ grants?: FolderAccessGrant[]; fullDiskAccess?: FolderAccessFullDiskStatus }>
type FirstProject = Result<{ project?: Project; threadId?: string | null; reason?: string }>

/** The person's projects: folders on this computer, cloud workspaces, and the links between the two. */
export const projects = {
  listProjects: bareRequest<Project[]>(),
  addProject: bareRequest<Project | null>(),
  /** Accepts only a folder that the person has chosen since the application started. */
  upsertLocalProject: request<{ projectPath: string }, Project | null | { ok: false; error: string }>().args(
    'projectPath',
  ),
  /** Returns the names of the work that is running in the project, and that ends if the project is removed. */
  listProjectWork: request<{ projectId: string }, string[]>().args('projectId'),
  removeProject: request<{ projectId: string }, boolean>().args('projectId'),
  renameProject: request<{ projectId: string; name: string }, boolean>().args('projectId', 'name'),
  reorderProjects: request<{ projectIds: string[] }, Project[]>().args('projectIds'),
  openInFinder: request<{ projectPath: string }, boolean>().args('projectPath'),
  pickDirectory: bareRequest<string | null>(),

  searchFolders: request<
    { query: string },
    Result<{ folders: FolderSuggestion[]; pending?: boolean }>
  >().args('query'),
  addSuggestedFolder: request<
    { projectPath: string },
    Result<{ project?: Project; canceled?: boolean }>
  >().args('projectPath'),

  folderAccessList: bareRequest<FolderAccess>(),
  folderAccessGrant: request<{ path: string; via: 'drop' | 'pick' }, FolderAccess>().args('path', 'via'),
  folderAccessRevoke: request<{ path: string }, FolderAccess>().args('path'),

  // The product's own files inside a project folder.
  getProjectNuvroSetup: request<{ projectPath: string }, ProjectNuvroSetupStatus>().args('projectPath'),
  installProjectNuvroSetup: request<{ projectPath: string }, ProjectNuvroSetupResult>().args('projectPath'),
  createLocalProjectWithNuvro: request<{ name?: string } | undefined, CreateLocalProjectWithNuvroResult>(),
  getDovuvuruStatus: bareRequest<DovuvuruStatusResult>(),
  setupDovuvuru: bareRequest<CreateLocalProjectWithNuvroResult>(),

  // A person's first project.
  bootstrapCloudProject: bareRequest<FirstProject>(),
  bootstrapPersonalProject: request<{ name?: string }, FirstProject>().args('name'),
  bootstrapTalkFirstProject: request<
    { name?: string },
    Result<{ project?: Project; created?: boolean; reason?: string }>
  >().args('name'),

  listCloudWorkspaces: bareRequest<Result<{ workspaces: CloudWorkspace[] }>>(),
  addCloudProject: request<{ workspace: CloudWorkspace }, Project | null>().args('workspace'),
  /** Makes the window use the Google accounts of this project's business. */
  setActiveGoogleProject: request<string, Result<{ businessId?: string; projectId?: string }>>().on(
    'tarquen:active-google-project',
  ),

  // A project folder that works for a business in the cloud.
  listLocalBusinesses: bareRequest<LocalBusinessList>().on('tarquen:local-business-list'),
  linkLocalBusiness: request<{ projectId: string; businessId: string }, Result>().on(
    'tarquen:local-business-link',
  ),
  unlinkLocalBusiness: request<{ projectId: string }, Result>().on('tarquen:local-business-unlink'),
  publishLocalBusinessArtifact: request<
    { projectId: string; relativePath: string; content: string; replaces?: string },
    Result<ChangedElsewhere>
  >().on('tarquen:local-business-publish'),

  // A project folder that is synced with a folder on a cloud computer.
  listCloudComputers: bareRequest<Result<{ computers: CloudComputerChoice[] }>>().on(
    'tarquen:cloud-folder-computers',
  ),
  syncCloudFolder: request<{ projectId: string; computerId?: string }, CloudFolderSyncResult>().on(
    'tarquen:cloud-folder-sync',
  ),
  detachCloudFolder: request<
    { projectId: string },
    Result<{ computerName?: string; remoteDir?: string }>
  >().on('tarquen:cloud-folder-detach'),
  /** Repeats, for a page that has just loaded, the steps of all running syncs so far. */
  repeatCloudFolderProgress: bareRequest<void>(),
  onCloudFolderEvent: event<CloudFolderEvent>().forgiving(),
}
