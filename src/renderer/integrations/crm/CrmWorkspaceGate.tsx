import { Building2, ChevronDown, Laptop, User } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import { Button, ForScreenReaders, Menu, MenuChoice, MenuChoices, MenuLine } from '../../ui'
import { CrmDeskLoading, CrmFailureScreen, CrmStateScreen } from './CrmStateScreens'
import { CrmDesk, type DeskHost } from './desk/CrmDesk'
import { CrmPersonInitials } from './desk/CrmPersonInitials'
import { type CrmLists, LOCAL_CRM, OWN_LIST } from './model/crmLists'
import './crm.css'

const NAMES: Record<string, string> = { [OWN_LIST]: 'My list', [LOCAL_CRM]: 'On this computer' }

export interface CrmWorkspaceGateProps {
  crm: CrmLists
  host: DeskHost
  /** Shown at the end of the header. */
  actions: ReactNode
  /** Shown while the person has chosen the CRM on this computer. */
  localCrm: ReactNode
}

/** The choice of a list, and below it that list's desk or the reason why there is none. */
export function CrmWorkspaceGate({ crm, host, actions, localCrm }: CrmWorkspaceGateProps) {
  const { lists, failure, chosen, installing, installError } = useStore(crm.state)
  useEffect(() => void crm.load(), [crm])
  const workspace = lists?.workspaces.find(({ businessId }) => businessId === chosen)
  const name = workspace?.name ?? NAMES[chosen]

  function content() {
    if (chosen === LOCAL_CRM) return localCrm
    if (!lists)
      return failure ? (
        <CrmFailureScreen failure={failure} onSignIn={host.onSignIn} onRetry={crm.load} />
      ) : (
        <CrmDeskLoading />
      )
    if (!workspace || workspace.installed)
      return <CrmDesk key={chosen} desk={crm.deskOf(chosen)} isOwnList={!workspace} host={host} />
    if (!workspace.canInstall)
      return (
        <CrmStateScreen title={`${name} has no CRM yet`}>
          Ask {workspace.admins.join(' or ') || 'an admin'} to add it.
        </CrmStateScreen>
      )
    return (
      <CrmStateScreen
        title={`${name} has no CRM yet`}
        action={{
          children: 'Add the CRM',
          busy: installing,
          busyLabel: 'Adding...',
          onClick: () => crm.install(workspace),
        }}
      >
        {installError ?? 'Everybody in the workspace works on one list, and each sends from their own inbox.'}
      </CrmStateScreen>
    )
  }

  return (
    <section className="integrations-crm" aria-label="CRM">
      <ForScreenReaders as="h1">CRM</ForScreenReaders>
      <header>
        <Menu
          trigger={
            <Button
              look="quiet"
              aria-label={`${name ?? 'CRM'} · Switch workspace`}
              icon={workspace && <CrmPersonInitials name={workspace.name} />}
            >
              {name ?? 'CRM'} <ChevronDown />
            </Button>
          }
        >
          <MenuChoices value={chosen} onChange={crm.choose}>
            <MenuChoice value={OWN_LIST} icon={<User />} detail="Only you see it">
              {NAMES[OWN_LIST]}
            </MenuChoice>
            {lists?.workspaces.map(({ businessId, name, installed }) => (
              <MenuChoice
                key={businessId}
                value={businessId}
                icon={<Building2 />}
                detail={installed ? 'Shared with the workspace' : 'No CRM yet'}
              >
                {name}
              </MenuChoice>
            ))}
            <MenuLine />
            <MenuChoice value={LOCAL_CRM} icon={<Laptop />} detail="The contacts of this project">
              {NAMES[LOCAL_CRM]}
            </MenuChoice>
          </MenuChoices>
        </Menu>
        {actions}
      </header>
      {content()}
    </section>
  )
}
