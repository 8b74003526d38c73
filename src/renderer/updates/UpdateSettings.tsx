import { RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import type { UpdateStatus } from '../../types'
import { useWorkbench } from '../frame'
import { Badge, Group, Note, Row, useStatusActions } from '../settings'
import { Button } from '../ui'
import './updateSettings.css'
import { downloadPercent, updateStatusView } from './updateStatusView'

export function UpdateSettings() {
  const { bridge } = useWorkbench()
  const { status, isBusy, error, setStatus, act } = useStatusActions<UpdateStatus>()
  useEffect(() => {
    void act(() => bridge.getUpdateStatus().then(setStatus), 'Could not read the update status.')
    return bridge.onUpdateEvent(setStatus)
  }, [bridge, act, setStatus])

  async function install(): Promise<void> {
    const { ok, error } = await bridge.installUpdate()
    if (!ok) throw new Error(error)
  }
  return (
    <UpdatesSection
      status={status}
      isBusy={isBusy}
      actionError={error}
      onCheck={() => act(() => bridge.checkForUpdates().then(setStatus), 'Could not check for updates.')}
      onInstall={() => act(install, 'Could not install the update.')}
    />
  )
}

interface UpdatesSectionProps {
  status: UpdateStatus | undefined
  isBusy: boolean
  actionError: string
  onCheck: () => void
  onInstall: () => void
}

function UpdatesSection({ status, isBusy, actionError, onCheck, onInstall }: UpdatesSectionProps) {
  const { ready, badge, title, detail } = updateStatusView(status)
  const stage = status?.status ?? ''
  const tone = ready ? 'success' : stage === 'error' ? 'danger' : 'neutral'
  const facts = {
    'Current version': status?.currentVersion,
    'Available version': status?.availableVersion,
    'Downloaded version': status?.downloadedVersion,
    Feed: status?.feedUrl,
    'Last checked': status?.checkedAt && new Date(status.checkedAt).toLocaleString(),
  }
  return (
    <>
      <Group title="Updates" aside={<Badge tone={tone}>{badge}</Badge>}>
        {/* After a cancelled restart, the status is still `downloaded`, with the reason. */}
        <Note tone="danger">{actionError || (['error', 'downloaded'].includes(stage) && status?.error)}</Note>
        <Row
          dot={tone}
          title={title}
          detail={detail}
          controls={
            <>
              <Button icon={<RefreshCw />} onClick={onCheck}>
                {isBusy || ['checking', 'downloading', 'installing'].includes(stage)
                  ? 'Checking…'
                  : 'Check for updates'}
              </Button>
              {stage === 'downloaded' && (
                <Button look="primary" onClick={onInstall}>
                  Restart to update
                </Button>
              )}
            </>
          }
        />
        {status?.progress && <Download {...status.progress} />}
      </Group>
      <Group title="Details">
        {Object.entries(facts).map(([label, value]) => (
          <Row key={label} title={label} controls={value || 'Not set'} />
        ))}
      </Group>
    </>
  )
}

const Download = ({ percent, transferred, total }: NonNullable<UpdateStatus['progress']>) => (
  <Row
    title="Downloading"
    detail={`${megabytes(transferred)} / ${megabytes(total)}`}
    controls={`${downloadPercent(percent)}%`}
  >
    <progress
      className="updates-progress"
      aria-label="Downloading"
      max={100}
      value={downloadPercent(percent)}
    />
  </Row>
)

const megabytes = (bytes = 0): string => `${(bytes / 1e6).toFixed(1)} MB`
