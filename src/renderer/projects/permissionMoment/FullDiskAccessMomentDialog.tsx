import { useId, useReducer, useRef, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { LISTED_AS } from '../../../lib/security/privacyPanes'
import type { PermissionMomentPayload, Result } from '../../../types'
import { Button, Dialog } from '../../ui'
import './permissionMoment.css'
import { privacySettingsOpenReducer, readyToOpen } from './privacySettingsOpen'

const CHOICES = [
  { id: 'folder', title: 'Open folder settings', detail: 'Give Nuvro only the folders that you choose.' },
  {
    id: 'privacy',
    title: 'Use Full Disk Access',
    detail: `One switch in System Settings, and macOS stops asking. ${LISTED_AS}`,
  },
  { id: 'dismiss', title: 'Not now', detail: 'macOS asks whenever an engine needs the folder.' },
] as const

export interface FullDiskAccessMomentDialogProps {
  moment: PermissionMomentPayload
  onOpenFolderSettings: () => void
  onOpenPrivacySettings: () => Promise<Result>
  onDismiss: () => void
}

export function FullDiskAccessMomentDialog({
  moment,
  onOpenFolderSettings,
  onOpenPrivacySettings,
  onDismiss,
}: FullDiskAccessMomentDialogProps) {
  const group = useId()
  const attempts = useRef(0)
  const [choice, setChoice] = useState<(typeof CHOICES)[number]['id']>()
  const [{ kind, message }, dispatch] = useReducer(privacySettingsOpenReducer, readyToOpen)
  const isOpening = kind === 'opening'

  async function openPrivacySettings(): Promise<void> {
    const attempt = ++attempts.current
    dispatch({ type: 'start', attempt })
    const { ok, error } = await onOpenPrivacySettings().catch(error => ({
      ok: false,
      error: messageOf(error),
    }))
    if (ok === false)
      dispatch({ type: 'error', attempt, message: error || 'Could not open Privacy settings.' })
    else onDismiss()
    dispatch({ type: 'finish', attempt })
  }

  function confirm(): void {
    if (choice === 'privacy') return void openPrivacySettings()
    if (choice === 'folder') onOpenFolderSettings()
    onDismiss()
  }

  return (
    <Dialog
      open
      isQuestion
      isUnasked
      onOpenChange={() => isOpening || onDismiss()}
      title="Grant Nuvro Full Disk Access"
      description="This project lies in a folder that macOS guards, so it may ask again and again while engines work there."
      actions={
        <Button look="primary" disabled={!choice} busy={isOpening} busyLabel="Opening" onClick={confirm}>
          Continue
        </Button>
      }
    >
      <fieldset className="projects-permission" disabled={isOpening}>
        <legend>Access to {moment.folder}</legend>
        {CHOICES.map(({ id, title, detail }) => (
          <label key={id}>
            <input type="radio" name={group} checked={choice === id} onChange={() => setChoice(id)} />
            <span>
              {title}
              <small>{detail}</small>
            </span>
          </label>
        ))}
        {message && <p role="alert">{message}</p>}
      </fieldset>
    </Dialog>
  )
}
