/** What a page writes to its console: its own messages, its uncaught errors and the browser's complaints about it. */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser/protocolPipe'

export interface ConsoleMessage {
  level: 'debug' | 'info' | 'warning' | 'error'
  message: string
  lineNumber: number
  sourceId: string
}

const LEVELS: Record<string, ConsoleMessage['level']> = {
  assert: 'error',
  debug: 'debug',
  error: 'error',
  verbose: 'debug',
  warning: 'warning',
}

export function followConsole(page: ProtocolSession, report: (message: ConsoleMessage) => void): void {
  const tell = (kind: string, message: string, lineNumber = 0, sourceId = '') =>
    report({ level: LEVELS[kind] ?? 'info', message, lineNumber, sourceId })

  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const [frame] = stackTrace?.callFrames ?? []
    tell(type, args.map(asText).join(' '), frame?.lineNumber, frame?.url)
  })
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, lineNumber, url } }) =>
    tell(
      'error',
      `${text} ${exception?.description ?? (exception ? asText(exception) : '')}`.trim(),
      lineNumber,
      url,
    ),
  )
  page.on('Log.entryAdded', ({ entry }) => tell(entry.level, entry.text, entry.lineNumber, entry.url))
}

const asText = ({ value, description, type }: Protocol.Runtime.RemoteObject): string =>
  typeof value === 'string' ? value : (description ?? JSON.stringify(value) ?? type)
