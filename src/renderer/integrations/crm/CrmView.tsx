import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { refuse } from '../../../lib/base/answers'
import { messageOf } from '../../../lib/base/errors'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { useAppDeskChats } from '../../chat/desks'
import { perWindow, useActiveProject, useWorkbench } from '../../frame'
import { useNoticeTarget } from '../../notifications/useNoticeTarget'
import { DeskChatToggle, LifeAppFrame } from '../LifeAppFrame'
import { startGoogleProductSignIn } from '../startGoogleProductSignIn'
import { CrmWorkspaceGate } from './CrmWorkspaceGate'
import type { DeskHost } from './desk/CrmDesk'
import { LocalCrmScreen } from './LocalCrmScreen'
import { crmWorkspaceClient } from './model/crmDeskClient'
import { createCrmLists } from './model/crmLists'

export function CrmView() {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const { person, crm } = useStore(signedInCrmOf(workbench))
  useNoticeTarget('crm', crm.showPerson)
  const project = useActiveProject()
  const { ask } = useAppDeskChats()
  const onAskAgent = project ? (text: string) => void ask('crm', text) : undefined
  const host: DeskHost = {
    onAskAgent,
    onSignIn: () => accountOf(workbench).showSignIn(true),
    onOpenLink: url => void bridge.openExternal(url),
    // The desk sends from the person's own inbox, even in a project of a business.
    onConnectGmail: () =>
      startGoogleProductSignIn(bridge, 'gmail', { projectId: '' }).catch(error => refuse(messageOf(error))),
  }
  return (
    <LifeAppFrame desk="crm">
      <CrmWorkspaceGate
        key={person}
        crm={crm}
        host={host}
        actions={<DeskChatToggle desk="crm" />}
        localCrm={
          <LocalCrmScreen key={project?.id} projectPath={project?.path ?? undefined} onAsk={onAskAgent} />
        }
      />
    </LifeAppFrame>
  )
}

/** Each signed-in person gets new lists, so that nothing of an earlier one stays, even while the view is closed. */
const signedInCrmOf = perWindow(workbench => {
  const account = accountOf(workbench).state
  function whoIsIn(): string {
    const { config } = account.getState()
    return (isSignedIn(config) && config?.userEmail) || ''
  }
  const open = (person: string) => ({
    person,
    crm: createCrmLists(crmWorkspaceClient(workbench.bridge), person),
  })
  const current = createStore(() => open(whoIsIn()))
  account.subscribe(() => {
    const { person, crm } = current.getState()
    if (person === whoIsIn()) return
    crm.abandon()
    current.setState(open(whoIsIn()))
  })
  return current
})
