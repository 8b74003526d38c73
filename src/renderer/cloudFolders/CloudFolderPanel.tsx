import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { Project } from '../../types'
import { isSignedIn } from '../account/account'
import { accountOf } from '../account/accountOf'
import { useWorkbench } from '../frame'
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
  const account = accountOf(useWorkbench())
  const signedIn = useStore(account.state, ({ config }) => isSignedIn(config))
  const { shown, computers } = useStore(cloudFolders.state)
  const choose = () => cloudFolders.showChoice(project.id)
  const isLinked = project.cloudFolder !== undefined
  const title = useRef<HTMLHeadingElement>(null)
  // A button that disappears with its view loses the focus.
  useEffect(() => {
    if (document.activeElement === document.body) title.current!.focus()
  })

  function signIn() {
    cloudFolders.close()
    account.showSignIn(true)
  }
  return (
    <>
      <h2 ref={title} className="cloud-folders-title" tabIndex={-1}>
        {project.name}
      </h2>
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
          onSignIn={signedIn ? undefined : signIn}
          onBack={status && (() => cloudFolders.showStatus(project.id))}
        />
      )}
    </>
  )
}
