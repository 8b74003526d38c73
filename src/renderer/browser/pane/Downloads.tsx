import { Download, FolderOpen } from 'lucide-react'
import type { BrowserDownloadItem } from '../../../types'
import { Button, IconButton, Popover, Spinner } from '../../ui'
import type { Pane } from '../model/pane'

export function Downloads({ pane, downloads }: { pane: Pane; downloads: BrowserDownloadItem[] }) {
  if (downloads.length === 0) return null
  const { attempt, bridge } = pane
  const isRunning = downloads.some(({ state }) => state === 'in_progress')
  return (
    <Popover
      label="Downloads"
      align="end"
      trigger={<IconButton label="Downloads" icon={isRunning ? <Spinner /> : <Download />} />}
    >
      {downloads.toReversed().map(download => (
        <div key={download.id} className="browser-download">
          <div className="browser-download-words">
            <span className="browser-line">{download.fileName}</span>
            <small>{downloadStatus(download)}</small>
          </div>
          {download.canOpen && (
            <>
              <Button size="small" onClick={() => attempt(bridge.browserOpenDownload(download.id))}>
                Open
              </Button>
              <IconButton
                size="small"
                label="Show in folder"
                icon={<FolderOpen />}
                onClick={() => attempt(bridge.browserRevealDownload(download.id))}
              />
            </>
          )}
        </div>
      ))}
    </Popover>
  )
}

function downloadStatus({ state, folderName, receivedBytes, totalBytes }: BrowserDownloadItem): string {
  if (state === 'in_progress') return 'Downloading…'
  if (state === 'completed') return folderName ? `Saved in ${folderName}` : 'Saved'
  if (state === 'cancelled') return 'Cancelled'
  // All bytes have arrived, so saving to the folder has failed.
  return totalBytes > 0 && receivedBytes === totalBytes
    ? 'Could not be saved there. Download it again to another folder.'
    : 'Failed. Download it again from its page.'
}
