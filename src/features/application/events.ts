/** What the system asks of the running application. */
import type { LogTelemetry } from '../../lib/telemetry/telemetryLog'

interface Preventable {
  preventDefault(): void
}

export interface ApplicationEventsNeeds {
  app: {
    on(event: 'second-instance', listener: (event: unknown, argv: string[]) => void): unknown
    on(event: 'open-url' | 'open-file', listener: (event: Preventable, target: string) => void): unknown
    on(event: 'window-all-closed' | 'activate', listener: () => void): unknown
    quit(): void
  }
  platform: NodeJS.Platform
  logTelemetry: LogTelemetry
  windows: { createWindow(): unknown; mainAppWindows(): readonly unknown[] }
  /** Takes links of the `nuvro` scheme. */
  openLink: (url: string) => unknown
  /** Opens a markdown file, and leaves every other path alone. */
  openMarkdownPath: (path: string) => unknown
}

export function applicationEvents({
  app,
  platform,
  logTelemetry,
  windows,
  openLink,
  openMarkdownPath,
}: ApplicationEventsNeeds): void {
  app.on('open-file', (event, path) => {
    event.preventDefault()
    openMarkdownPath(path)
  })
  app.on('open-url', (event, url) => {
    event.preventDefault()
    openLink(url)
  })
  // A second copy was started and has left. What the person looks at stays as it is.
  app.on('second-instance', (_event, argv = []) => {
    logTelemetry('second_instance_refused', { argCount: argv.length })
    for (const argument of argv) openMarkdownPath(argument)
  })
  app.on('window-all-closed', () => {
    if (platform !== 'darwin') app.quit()
  })
  app.on('activate', () => {
    if (windows.mainAppWindows().length === 0) windows.createWindow()
  })
}
