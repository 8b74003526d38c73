/** Logs one window's crashes and hangs, but never a project, a title or a typed key. */
import type { WebContents } from '../../../../shell'
import type { LogTelemetry } from '../../../lib/telemetry/logTelemetry'
import { tabShortcut } from '../../../lib/windows/recovery/tabShortcut'

type Fields = Parameters<LogTelemetry>[1]

const SHORTCUT_COUNTS_MS = 60_000

export function createIncidentLog(page: WebContents, logTelemetry: LogTelemetry, context: () => Fields) {
  const incidentWindow = `${process.pid}.${page.id}`
  let last: { name: string; at: number } | undefined
  let written = Promise.resolve()

  page.on('before-input-event', (_event, input) => {
    const name = tabShortcut(input)
    if (name) last = { name, at: Date.now() }
  })

  return {
    /** Keeps the order of the lines, even while fields are being read: readers match a hang with its end by order. */
    log(kind: string, fields: Fields | Promise<Fields>): void {
      const now = { ...context(), incidentWindow }
      written = written.then(async () => logTelemetry(kind, { ...now, ...(await fields) }))
    },

    recentShortcut(): Fields {
      if (!last) return {}
      const shortcutAgeMs = Date.now() - last.at
      const isRecent = shortcutAgeMs >= 0 && shortcutAgeMs <= SHORTCUT_COUNTS_MS
      return isRecent ? { lastTabShortcut: last.name, shortcutAgeMs } : {}
    },
  }
}
