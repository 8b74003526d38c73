import { Button } from '../ui'
import './updateReadyPrompt.css'

export interface UpdateReadyPromptProps {
  version: string
  busy: boolean
  error?: string
  onInstall: () => void
  onDismiss: () => void
  onOpenSettings: () => void
}

export const UpdateReadyPrompt = ({
  version,
  busy,
  error,
  onInstall,
  onDismiss,
  onOpenSettings,
}: UpdateReadyPromptProps) => (
  <div className="updates-ready-prompt ui-float" role="status" data-update-ready-prompt="">
    <button type="button" className="updates-ready-words" onClick={onOpenSettings}>
      <strong>{busy ? 'Updating Nuvro' : 'Update ready'}</strong>
      <span>
        {busy
          ? 'It reopens by itself in about a minute.'
          : `Nuvro ${version} is downloaded. Restart to install.`}
      </span>
      {error && <span className="updates-ready-error">{error}</span>}
    </button>
    <Button look="quiet" onClick={onDismiss}>
      Later
    </Button>
    <Button look="primary" busy={busy} busyLabel="Updating…" onClick={onInstall}>
      Restart to update
    </Button>
  </div>
)
