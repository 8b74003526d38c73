import { LISTED_AS } from '../../../lib/security/privacyPanes'
import { Note, Row } from '../../settings'
import { Button } from '../../ui'
import type { IMessageStatus, IntegrationsState } from './integrationsReducer'

const CHECKS = [
  ['Messages found', 'chat_db_exists'],
  ['Full Disk Access', 'chat_db_readable'],
  ['Messages permission', 'messages_automation'],
] as const

interface IMessageSetupCoachProps {
  status: IMessageStatus | undefined
  action: IntegrationsState['localAction']
  onOpenSettings: () => void
  onAllow: () => void
  onCheck: () => void
}

/** Guides through the permissions that macOS requires for reading and writing messages. */
export function IMessageSetupCoach({
  status,
  action,
  onOpenSettings,
  onAllow,
  onCheck,
}: IMessageSetupCoachProps) {
  const isBusy = action !== 'idle'
  return (
    <div className="settings-row" data-imessage-coach="">
      <h5>Set up iMessage</h5>
      <div className="settings-tiles">
        {CHECKS.map(([title, check]) => (
          <Row
            key={check}
            title={title}
            dot={status?.checks?.[check] ? 'success' : 'warning'}
            detail={status?.checks?.[check] ? 'Yes' : 'Not yet'}
          />
        ))}
      </div>
      <Note tone="warning">{status?.issues?.[0]}</Note>
      <Note>{LISTED_AS}</Note>
      <div className="settings-row-controls">
        <Button busy={isBusy} onClick={onOpenSettings}>
          {action === 'open-settings' ? 'Opening…' : 'Open System Settings'}
        </Button>
        <Button busy={isBusy} onClick={onAllow}>
          {action === 'trigger-permission' ? 'Opening Messages…' : 'Allow Messages'}
        </Button>
        <Button busy={isBusy} onClick={onCheck}>
          Check
        </Button>
      </div>
    </div>
  )
}
