import type { CloudFolderStatus } from './status'

export const groupedCount = (count: number, thing: string): string =>
  `${count.toLocaleString()} ${thing}${count === 1 ? '' : 's'}`

export function stepLine({ step, stepDone, stepTotal }: Partial<CloudFolderStatus>): string {
  const files = stepTotal ? ` ${stepDone ? `${stepDone} of ` : ''}${stepTotal} files` : ''
  return {
    waking: 'Starting your computer',
    reading: 'Reading your folder',
    sending: `Sending${files}`,
    receiving: `Bringing back${files}`,
    checking: 'Checking both sides match',
  }[step ?? 'reading']
}

export function runningTime(startedAt: number | undefined, now: number): string {
  if (startedAt === undefined) return ''
  const seconds = Math.max(0, Math.floor((now - startedAt) / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

export function sizeText(bytes?: number | null): string {
  if (!bytes || bytes < 0) return ''
  if (bytes < 1e6) return `${Math.max(1, Math.round(bytes / 1e3))} KB`
  return bytes < 1e9 ? `${(bytes / 1e6).toFixed(1)} MB` : `${(bytes / 1e9).toFixed(bytes < 1e10 ? 1 : 0)} GB`
}

export function spaceText(usedBytes?: number | null, totalBytes?: number | null): string {
  const used = sizeText(usedBytes)
  const total = sizeText(totalBytes)
  if (!used) return total
  return total ? `${used} of ${total}` : `${used} used`
}

export function lastSyncText(syncedAt: number | undefined, now: number): string {
  if (!syncedAt) return ''
  const seconds = (now - syncedAt) / 1000
  if (seconds < 60) return 'just now'
  if (seconds < 3600) return `${Math.round(seconds / 60)} min ago`
  return seconds < 86_400 ? `${Math.round(seconds / 3600)} hr ago` : new Date(syncedAt).toLocaleDateString()
}
