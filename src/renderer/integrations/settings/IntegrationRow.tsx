import {
  Calendar,
  Contact,
  GitBranch,
  HardDrive,
  Hash,
  ListTodo,
  Mail,
  MessageCircle,
  NotebookText,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge, Row } from '../../settings'
import { Button } from '../../ui'
import { type IntegrationId, isLocal } from './integrationsReducer'

const DEFINITIONS: Record<IntegrationId, { name: string; icon: ReactNode }> = {
  gmail: { name: 'Gmail', icon: <Mail /> },
  'google-calendar': { name: 'Google Calendar', icon: <Calendar /> },
  'google-drive': { name: 'Google Drive', icon: <HardDrive /> },
  github: { name: 'GitHub', icon: <GitBranch /> },
  linear: { name: 'Linear', icon: <ListTodo /> },
  slack: { name: 'Slack', icon: <Hash /> },
  notion: { name: 'Notion', icon: <NotebookText /> },
  hubspot: { name: 'HubSpot', icon: <Contact /> },
  imessage: { name: 'iMessage', icon: <MessageCircle /> },
}

interface IntegrationRowProps {
  id: IntegrationId
  connected: boolean
  reconnect: boolean
  unknown: boolean
  checking: boolean
  connecting: boolean
  /** The service is being disconnected. */
  busy: boolean
  confirming: boolean
  onConnect: () => void
  onDisconnect: () => void
  onRefresh: () => void
  children?: ReactNode
}

export function IntegrationRow(row: IntegrationRowProps) {
  const { name, icon } = DEFINITIONS[row.id]
  const [label, press] = buttonOf(row)
  return (
    <Row
      role="group"
      aria-label={name}
      icon={icon}
      title={name}
      controls={
        <>
          <IntegrationStatusPill {...row} />
          <Button
            look={row.connected && !isLocal(row.id) ? 'danger' : 'plain'}
            busy={row.checking || row.connecting || row.busy}
            onClick={press}
          >
            {label}
          </Button>
        </>
      }
    >
      {row.children}
    </Row>
  )
}

function buttonOf(row: IntegrationRowProps): [label: string, press?: () => void] {
  const local = isLocal(row.id)
  if (row.checking) return ['Checking…']
  if (row.unknown) return ['Check', row.onRefresh]
  if (row.connecting) return ['Connecting…']
  if (row.busy) return ['Disconnecting…']
  if (row.connected && local) return ['Manage', row.onConnect]
  if (row.connected) return [row.confirming ? 'Confirm disconnect' : 'Disconnect', row.onDisconnect]
  if (row.reconnect) return ['Reconnect', row.onConnect]
  return [local ? 'Check' : 'Connect', row.onConnect]
}

function IntegrationStatusPill({ checking, connecting, connected, unknown, reconnect }: IntegrationRowProps) {
  if (checking) return <Badge>Checking…</Badge>
  if (connecting) return <Badge tone="warning">Connecting…</Badge>
  if (connected) return <Badge tone="success">Connected</Badge>
  if (unknown) return <Badge tone="warning">Unknown</Badge>
  return <Badge>{reconnect ? 'Reconnect needed' : 'Not connected'}</Badge>
}
