/** The command line with which the browser is started. Each row says what for. */

interface Situation {
  platform: NodeJS.Platform
  /** On Linux the browser refuses its sandbox to the root user and would not start. */
  runsAsRoot: boolean
}

export function browserSwitches({ platform, runsAsRoot }: Situation): string[] {
  return [
    // It shows the application and nothing of its own: no welcome, no questions, no extensions.
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-extensions',
    '--disable-features=Translate,MediaRouter,OptimizationHints,NetworkTimeServiceQuerying',

    // It calls nobody by itself.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--disable-sync',
    '--no-pings',
    // Two services ask their servers all the same. There is nobody at this address.
    '--gaia-url=http://127.0.0.1:9',
    '--component-updater=url-source=http://127.0.0.1:9/',

    // Module scripts of a page that lies on disk. What such a page may read is decided request by request.
    '--allow-file-access-from-files',

    ...(platform === 'linux' && runsAsRoot ? ['--no-sandbox', '--test-type'] : []),
  ]
}
