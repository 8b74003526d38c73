/** What the system hands to the running application. */
import { resolve } from 'node:path'
import { isMarkdownPath } from '../../lib/docs/markdownPath'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'

/** Such an argument is a link that any web page may have opened. A single letter is a disk. */
const BEGINS_WITH_SCHEME = /^[a-z][a-z\d+.-]+:/i

interface Preventable {
  preventDefault(): void
}

export interface ApplicationEventsNeeds {
  app: {
    on(event: 'second-instance', listener: (event: unknown, argv: string[], folder: string) => void): unknown
    on(event: 'open-url' | 'open-file', listener: (event: Preventable, target: string) => void): unknown
    on(event: 'ready', listener: () => void): unknown
  }
  /** What this copy was started with. */
  argv: readonly string[]
  logTelemetry: LogTelemetry
  /** Takes links of the `nuvro` scheme. */
  openLink: (url: string) => unknown
  openMarkdownPath: (path: string) => unknown
}

export function applicationEvents({
  app,
  argv: ownArgv,
  logTelemetry,
  openLink,
  openMarkdownPath,
}: ApplicationEventsNeeds): void {
  function harvestMarkdownFromArgv(argv: readonly string[], folder = '') {
    for (const argument of argv)
      if (isMarkdownPath(argument) && !BEGINS_WITH_SCHEME.test(argument))
        openMarkdownPath(resolve(folder, argument))
  }

  app.on('ready', () => harvestMarkdownFromArgv(ownArgv))
  app.on('open-file', (event, path) => {
    event.preventDefault()
    if (isMarkdownPath(path)) openMarkdownPath(path)
  })
  app.on('open-url', (event, url) => {
    event.preventDefault()
    openLink(url)
  })
  // A second copy was started and has left. What the person looks at stays as it is.
  app.on('second-instance', (_event, argv = [], folder) => {
    logTelemetry('second_instance_refused', { argCount: argv.length })
    harvestMarkdownFromArgv(argv, folder)
  })
}
