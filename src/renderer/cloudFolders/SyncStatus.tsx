import { Check, CloudOff } from 'lucide-react'
import { Fragment, useState } from 'react'
import { Button, Spinner, usePoll } from '../ui'
import { type CloudFolderStatus, NO_MATCH } from './status'
import { groupedCount, lastSyncText, runningTime, sizeText, spaceText, stepLine } from './texts'

interface SyncStatusProps {
  status: CloudFolderStatus
  /** The project has a computer, which it gets with its first complete sync. */
  isLinked: boolean
  onSync: () => void
  onChoose: () => void
  onDetach: () => void
}

export function SyncStatus({ status, isLinked, onSync, onChoose, onDetach }: SyncStatusProps) {
  const isSyncing = status.phase === 'syncing'
  const [now, setNow] = useState(Date.now)
  usePoll(() => setNow(Date.now()), isSyncing ? 1000 : 15_000)
  return (
    <>
      <div className="cloud-folders-body">
        <Headline status={status} now={now} />
        <dl className="cloud-folders-facts">
          {factsOf(status, now).map(([name, value]) => (
            <Fragment key={name}>
              <dt>{name}</dt>
              <dd title={value}>{value}</dd>
            </Fragment>
          ))}
        </dl>
      </div>
      <footer className="cloud-folders-actions">
        <Button size="small" look="primary" busy={isSyncing} onClick={isLinked ? onSync : onChoose}>
          {isLinked || isSyncing ? 'Sync now' : 'Choose a computer'}
        </Button>
        {isLinked && (
          <>
            <Button
              size="small"
              look="quiet"
              disabled={isSyncing}
              aria-label="Change computer"
              onClick={onChoose}
            >
              Change
            </Button>
            <Button size="small" look="quiet" disabled={isSyncing} onClick={onDetach}>
              Take off cloud
            </Button>
          </>
        )}
      </footer>
    </>
  )
}

function Headline({ status, now }: { status: CloudFolderStatus; now: number }) {
  const { phase, error, needsConfirm, conflicts, startedAt } = status
  if (phase === 'problem')
    return (
      <p className="cloud-folders-problem" role="alert">
        {error ?? NO_MATCH}
        {needsConfirm === 'deletes' &&
          ' Put them back, or delete them on the other side too, then sync again.'}
      </p>
    )
  if (phase === 'syncing')
    return (
      <p className="cloud-folders-state">
        <Spinner /> <span role="status">{stepLine(status)}</span> <time>{runningTime(startedAt, now)}</time>
      </p>
    )
  const note =
    phase === 'off'
      ? 'Nothing was deleted. The copy on the cloud computer stays as it is.'
      : conflicts &&
        `${groupedCount(conflicts, 'file')} changed on both sides. Both versions are kept: look for “cloud copy”.`
  return (
    <>
      <p className="cloud-folders-state" data-phase={phase} role="status">
        {phase === 'off' ? <CloudOff /> : <Check />}{' '}
        {phase === 'off' ? 'Taken off the cloud' : 'Both sides match'}
      </p>
      {note ? <p className="cloud-folders-note">{note}</p> : null}
    </>
  )
}

/** The known facts only. */
function factsOf(status: CloudFolderStatus, now: number): [string, string][] {
  const { files, bytes, sent, received, leftOut, retained, historyLimitBytes } = status
  const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')
  return Object.entries({
    Computer: status.computerName ?? '',
    Folder: status.remoteDir ?? '',
    Files: joined(files?.toLocaleString(), sizeText(bytes), leftOut && `${leftOut} left out`),
    'Last sync': lastSyncText(status.syncedAt, now),
    Moved: joined(sent && `${sent} sent`, received && `${received} brought back`),
    'Old versions': retained?.files
      ? joined(retained.files, spaceText(retained.budgetBytes, historyLimitBytes))
      : '',
    'Cloud disk': spaceText(status.usedBytes, status.totalBytes),
  }).filter(([, value]) => value)
}
