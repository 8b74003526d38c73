import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { Group, Note } from '../../settings'
import { Button } from '../../ui'
import { connectionState, OFFLINE, useIsOnline } from '../../ui/connectivity'
import { GmailAccountsPanel } from './GmailAccountsPanel'
import { GoogleAccountsPanel } from './GoogleAccountsPanel'
import { createGoogleAccounts } from './googleAccounts'
import { IMessageSetupCoach } from './IMessageSetupCoach'
import { IntegrationRow } from './IntegrationRow'
import { createIntegrations } from './integrations'
import { INTEGRATION_IDS, type IntegrationId, isLocal, type Scope, statusKeyOf } from './integrationsReducer'

export function IntegrationSettings() {
  const { id: projectId = '', businessId, cloudBusinessBinding } = useActiveProject() ?? {}
  const account = accountOf(useWorkbench())
  const config = useStore(account.state, state => state.config)
  return (
    <Services
      key={[config?.accountSession, projectId].join()}
      onSignIn={isSignedIn(config) ? undefined : () => account.showSignIn(true)}
      projectId={projectId}
      businessId={businessId ?? cloudBusinessBinding?.businessId ?? ''}
    />
  )
}

function Services({ onSignIn, ...scope }: Scope & { onSignIn?: () => void }) {
  const { bridge } = useWorkbench()
  const [integrations] = useState(() => createIntegrations(bridge, scope))
  const [google] = useState(() =>
    createGoogleAccounts(bridge, scope, () => integrations.refreshIntegrations()),
  )
  const state = useStore(integrations.state)
  const googleAccounts = useStore(google.state, ({ data }) => data?.accounts)
  const connection = connectionState({ online: useIsOnline(), stale: state.isStale })
  useEffect(integrations.open, [])

  const refresh = () => void Promise.all([integrations.refreshIntegrations(), google.reload()])
  const needsSignIn = (id: IntegrationId) =>
    googleAccounts?.some(({ products }) =>
      Object.entries(products).some(
        ([product, { reauth_required }]) => reauth_required && id.endsWith(product),
      ),
    )
  const hasStatuses = Object.keys(state.statuses).length > 0
  return (
    <>
      <Group
        title="Services"
        aside={
          onSignIn ? (
            <Button size="small" look="primary" onClick={onSignIn}>
              Sign in
            </Button>
          ) : (
            <Button
              size="small"
              look="quiet"
              icon={<RefreshCw />}
              busy={state.isRefreshing}
              onClick={refresh}
            >
              Refresh
            </Button>
          )
        }
      >
        {INTEGRATION_IDS.map(id => (
          <IntegrationRow
            key={id}
            id={id}
            connected={state.statuses[statusKeyOf(id)] === true}
            reconnect={needsSignIn(id) === true}
            unknown={!hasStatuses && state.notice !== '' && !isLocal(id)}
            checking={!state.isReady}
            connecting={state.connecting.includes(id)}
            busy={state.disconnecting.includes(id)}
            confirming={state.confirming === id}
            onConnect={() => integrations.connectIntegration(id)}
            onDisconnect={() => integrations.disconnectIntegrationRow(id).then(google.reload)}
            onRefresh={refresh}
          >
            {id === 'gmail' && state.gmailAccounts.length > 0 && (
              <GmailAccountsPanel
                accounts={state.gmailAccounts}
                connectingId={state.gmailConnecting}
                onConnect={accountId => integrations.connectIntegration(id, accountId)}
              />
            )}
            {isLocal(id) && state.isCoachOpen && (
              <IMessageSetupCoach
                status={state.imessage}
                action={state.localAction}
                onOpenSettings={integrations.openIMessageSettings}
                onAllow={integrations.allowMessagesPermission}
                onCheck={() => integrations.connectIntegration(id)}
              />
            )}
          </IntegrationRow>
        ))}
        <Note tone="warning" data-pinned="">
          {connection === 'offline' ? OFFLINE : state.notice}
        </Note>
      </Group>
      {!onSignIn && <GoogleAccountsPanel google={google} hasBusiness={scope.businessId !== ''} />}
    </>
  )
}
