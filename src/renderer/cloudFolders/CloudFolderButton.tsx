import { Cloud, CloudAlert, CloudCheck, CloudOff } from 'lucide-react'
import { useStore } from 'zustand'
import { accountOf } from '../account/accountOf'
import { Launcher, usePlace, useWorkbench } from '../frame'
import { canHoldCloudFolder } from '../projects/cloudFolderChoice'
import { lazyView, Popover, Spinner } from '../ui'
import { cloudFoldersOf } from './cloudFoldersOf'
import { mergedCloudFolderStatus, withOwnLink } from './status'
import './cloudFolderButton.css'

const CloudFolderPanel = lazyView(async () => (await import('./CloudFolderPanel')).CloudFolderPanel)

const FACES = {
  none: { label: 'Cloud', icon: <Cloud /> },
  off: { label: 'Cloud', icon: <CloudOff /> },
  syncing: { label: 'Syncing', icon: <Spinner /> },
  match: { label: 'Synced', icon: <CloudCheck /> },
  problem: { label: 'Not synced', icon: <CloudAlert className="cloud-folders-alert" /> },
}

/** For the project in view, or the one for which the sidebar has opened it. */
export function CloudFolderButton() {
  const workbench = useWorkbench()
  const cloudFolders = cloudFoldersOf(workbench)
  const shown = useStore(cloudFolders.state, state => state.shown)
  const activeId = usePlace(place => place.projectId)
  const projectId = shown?.projectId ?? activeId
  const accountOwner = useStore(accountOf(workbench).state, ({ config }) => config?.accountOwner)
  const listed = useStore(workbench.projects.state, ({ list }) => list?.find(({ id }) => id === projectId))
  const project = listed && withOwnLink(listed, accountOwner)
  const live = useStore(cloudFolders.state, ({ statuses }) => project && statuses[project.id])
  if (!project || !canHoldCloudFolder(project)) return null

  const status = mergedCloudFolderStatus(project, live)
  const { label, icon } = FACES[status?.phase ?? 'none']
  const open = status ? cloudFolders.showStatus : cloudFolders.showChoice
  return (
    <Popover
      label={`Cloud folder of ${project.name}`}
      className="cloud-folders-popover"
      open={shown !== undefined}
      onOpenChange={isOpen => (isOpen ? open(project.id) : cloudFolders.close())}
      trigger={<Launcher label={label} icon={icon} />}
    >
      <CloudFolderPanel project={project} status={status} cloudFolders={cloudFolders} />
    </Popover>
  )
}
