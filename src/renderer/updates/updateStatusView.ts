import type { UpdateStatus } from '../../types'

export interface UpdateStatusView {
  ready: boolean
  badge: string
  title: string
  detail: string
}

export function updateStatusView(record: UpdateStatus | undefined): UpdateStatusView {
  if (!record) return view('Checking…', 'Checking updater')
  const { status, enabled, error, availableVersion, downloadedVersion } = record
  if (status === 'unsupported')
    return view(
      'Unsupported',
      'Manual update needed',
      error || 'Get the newest version from Nuvro’s download page.',
    )
  switch (enabled ? status : 'disabled') {
    case 'disabled':
      return view('Off', 'Updates run in the packaged app', error ?? '')
    case 'checking':
      return view('Checking…', 'Checking for updates')
    case 'available':
      return view('Available', 'Update found', `Nuvro ${availableVersion || 'update'}`)
    case 'downloading':
      return view('Downloading…', 'Downloading update')
    case 'downloaded':
      return {
        ...view('Ready', 'Update ready', `Nuvro ${downloadedVersion || availableVersion || 'update'}`),
        ready: true,
      }
    case 'installing':
      return view('Updating…', 'Updating Nuvro', 'It reopens by itself in about a minute.')
    case 'error':
      return view('Failed', 'Update check failed', error || 'Press Check for updates.')
    default:
      return { ...view('Up to date', 'Nuvro is up to date'), ready: true }
  }
}

export const downloadPercent = (percent = 0): number => Math.min(100, Math.max(0, Math.round(percent) || 0))

const view = (badge: string, title: string, detail = ''): UpdateStatusView => ({
  ready: false,
  badge,
  title,
  detail,
})
