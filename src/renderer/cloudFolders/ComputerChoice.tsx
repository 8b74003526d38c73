import { Monitor, Users } from 'lucide-react'
import type { CloudComputerChoice } from '../../types'
import { Button, Spinner } from '../ui'
import type { CloudFoldersState } from './cloudFolders'
import { groupedCount, spaceText } from './texts'

interface ComputerChoiceProps {
  computers: CloudFoldersState['computers']
  currentId?: string
  reason?: string
  onChoose: (computer: CloudComputerChoice) => void
  onRetry: () => void
  /** Set if nobody is signed in. */
  onSignIn?: () => void
  onBack?: () => void
}

export function ComputerChoice({
  computers,
  currentId,
  reason,
  onChoose,
  onRetry,
  onSignIn,
  onBack,
}: ComputerChoiceProps) {
  const isEmpty = computers?.list.length === 0
  const problem = isEmpty ? (computers.error ?? 'No cloud computer can be reached right now.') : reason
  return (
    <>
      <div className="cloud-folders-body">
        <p className="cloud-folders-note">
          Keep this folder in step with a cloud computer. Key and .env files, and what git ignores, stay here.
        </p>
        {problem && (
          <p className="cloud-folders-problem" role="alert">
            {problem}
          </p>
        )}
        {!computers && (
          <p className="cloud-folders-state" role="status">
            <Spinner /> Looking for your computers
          </p>
        )}
        <div className="cloud-folders-computers">
          {computers?.list.map(computer => (
            <button key={computer.id} type="button" onClick={() => onChoose(computer)}>
              {computer.kind === 'personal' ? <Monitor /> : <Users />}
              <span>
                {computer.name}
                <small>{detailOf(computer)}</small>
              </span>
              {computer.id === currentId && <small>Current</small>}
            </button>
          ))}
        </div>
      </div>
      <footer className="cloud-folders-actions">
        {isEmpty && (
          <Button size="small" look={onSignIn ? 'primary' : 'plain'} onClick={onSignIn ?? onRetry}>
            {onSignIn ? 'Sign in' : 'Try again'}
          </Button>
        )}
        {onBack && (
          <Button size="small" look="quiet" onClick={onBack}>
            Back
          </Button>
        )}
      </footer>
    </>
  )
}

function detailOf({ setup, folders, usedBytes, totalBytes }: CloudComputerChoice): string {
  const holds = folders > 0 ? groupedCount(folders, 'folder') : 'No folders yet'
  return [setup ? 'Set up at the first sync' : holds, spaceText(usedBytes, totalBytes)]
    .filter(Boolean)
    .join(' · ')
}
