/**
 * One copy of the application runs per app-data folder. A second one leaves before it has written anything; the shell
 * tells the running copy what the second one was asked to open.
 */
import { asksForOwnUserData } from './explicitUserData'

export const REFUSED_MESSAGE =
  'Nuvro is already open on this app-data folder. This copy did not start. For a separate test copy pass --user-data-dir=<tmp dir>.'

export interface AppInstanceClaim {
  /** `isolated`: a development build, or a copy with a folder of its own. Neither takes part in the lock. */
  action: 'version' | 'refused' | 'claimed' | 'isolated'
}

export interface AppInstanceOptions {
  app: { readonly isPackaged: boolean; getVersion(): string; requestSingleInstanceLock(): boolean }
  argv?: readonly string[]
  env?: NodeJS.ProcessEnv
  stdout?: Output
  stderr?: Output
  exit?: (code: number) => void
}

interface Output {
  write(text: string): unknown
}

export function claimAppInstance({
  app,
  argv = process.argv,
  env = process.env,
  stdout = process.stdout,
  stderr = process.stderr,
  exit = process.exit,
}: AppInstanceOptions): AppInstanceClaim {
  function leave(action: AppInstanceClaim['action'], output: Output, line: string): AppInstanceClaim {
    attempt(() => output.write(`${line}\n`), undefined)
    exit(0)
    return { action }
  }

  if (isVersionQuery(argv)) {
    const version = attempt(() => app.getVersion(), 'unknown')
    return leave('version', stdout, version)
  }
  if (!app.isPackaged || asksForOwnUserData(argv, env)) return { action: 'isolated' }
  // A folder that allows no locks must not keep the person out.
  if (attempt(() => app.requestSingleInstanceLock(), true)) return { action: 'claimed' }
  return leave('refused', stderr, REFUSED_MESSAGE)
}

export const isVersionQuery = (argv: readonly string[]) => argv.slice(1).includes('--version')

function attempt<Result>(work: () => Result, otherwise: Result): Result {
  try {
    return work()
  } catch {
    return otherwise
  }
}
