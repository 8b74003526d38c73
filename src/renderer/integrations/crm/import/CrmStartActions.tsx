import { ClipboardPaste, type LucideIcon, Mail, Sparkles } from 'lucide-react'
import { useState } from 'react'
import type { Desk } from '../model/desk'
import { CrmImportPanel } from './CrmImportPanel'
import './import.css'

const FIND_LEADS =
  'Find 20 people who would want what this workspace offers. For each, get name, email, company, role, and one reason to reach out now. Add them to the CRM.'

export interface CrmStartActionsProps {
  desk: Desk
  isViewer: boolean
  isGmailOff: boolean
  isOwnList: boolean
  onAdded: (summary: string) => void
  onConnectGmail: () => void
  onAskAgent?: (text: string) => void
}

/** The ways to fill an empty list. */
export function CrmStartActions(props: CrmStartActionsProps) {
  const { desk, isViewer, isGmailOff, isOwnList, onAdded, onConnectGmail, onAskAgent } = props
  const [isAdding, setAdding] = useState(false)
  return (
    <div className="integrations-crm-start">
      <h2>Nobody on this list yet</h2>
      {isViewer ? (
        <p>You can view this list. Ask an admin for member access to add people.</p>
      ) : (
        <>
          <p>Add people, and each day the desk tells you whom to write to.</p>
          {isAdding ? (
            <CrmImportPanel desk={desk} onAdded={onAdded} />
          ) : (
            <Way
              Icon={ClipboardPaste}
              label="Paste or upload people"
              note="Emails or a CSV"
              onClick={() => setAdding(true)}
            />
          )}
        </>
      )}
      {isGmailOff && (
        <Way Icon={Mail} label="Connect Gmail" note="Send from your own inbox" onClick={onConnectGmail} />
      )}
      {!isOwnList && onAskAgent && (
        <Way
          Icon={Sparkles}
          label="Ask Nuvro to find leads"
          note="20 people who fit"
          onClick={() => onAskAgent(FIND_LEADS)}
        />
      )}
    </div>
  )
}

const Way = ({
  Icon,
  label,
  note,
  onClick,
}: {
  Icon: LucideIcon
  label: string
  note: string
  onClick: () => void
}) => (
  <button type="button" className="ui-press" data-look="plain" onClick={onClick}>
    <Icon />
    {label}
    <small>{note}</small>
  </button>
)
