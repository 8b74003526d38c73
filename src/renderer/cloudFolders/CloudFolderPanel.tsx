import { useStore } from 'zustand'
import type { Project } from '../../types'
import { ComputerChoice } from './ComputerChoice'
import type { CloudFolders } from './cloudFolders'
import { SyncStatus } from './SyncStatus'
import type { CloudFolderStatus } from './status'
import './cloudFolderPanel.css'

export interface CloudFolderPanelProps {
  project: Project
  status?: CloudFolderStatus
  cloudFolders: CloudFolders
}

export function CloudFolderPanel({ project, status, cloudFolders }: CloudFolderPanelProps) {
  const { shown, computers } = useStore(cloudFolders.state)
  const choose = () => cloudFolders.showChoice(project.id)
  const isLinked = project.cloudFolder !== undefined
  return (
    <>
      <h2 className="cloud-folders-title">{project.name}</h2>
      {status && shown?.view === 'status' ? (
        <SyncStatus
          status={status}
          isLinked={isLinked}
          onSync={() => cloudFolders.sync(project)}
          onChoose={choose}
          onDetach={() => cloudFolders.detach(project)}
        />
      ) : (
        <ComputerChoice
          computers={computers}
          currentId={project.cloudFolder?.computerId}
          reason={shown?.reason}
          onChoose={computer => cloudFolders.sync(project, computer)}
          onRetry={choose}
          onBack={status && (() => cloudFolders.showStatus(project.id))}
        />
      )}
    </>
  )
}
