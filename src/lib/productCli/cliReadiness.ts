import type { CliLocation, NuvroCliSource } from './cliLocation'
import type { NuvroCliRun, NuvroCliRunOptions } from './cliRuns'
import { NUVRO_CLI_INSTALL_COMMAND } from './installCommand'

export const NUVRO_CLI_VERIFY_COMMAND = 'nuvro --version'

const PROBE_TIMEOUT_MS = 4000

export interface NuvroCliReadiness {
  ok: boolean
  bin: string
  source: NuvroCliSource
  /** What to show as the tool's command. */
  command: string
  version?: string
  /** For the person. */
  detail: string
  /** For whoever looks into a problem. */
  operatorDetail: string
  installCommand: string
  verifyCommand: string
}

export interface CliReadinessNeeds {
  location: Pick<CliLocation, 'nuvroCliBin' | 'nuvroCliSource'>
  spawnNuvroCliAsync: (args: string[], options: NuvroCliRunOptions) => Promise<NuvroCliRun>
}

/** Whether the tool works. It is asked once, at most for four seconds; from then on the answer is remembered. */
export function createCliReadiness({ location, spawnNuvroCliAsync }: CliReadinessNeeds) {
  let asked: Promise<NuvroCliReadiness> | undefined
  let known: NuvroCliReadiness | null = null

  async function probe(): Promise<NuvroCliReadiness> {
    const bin = location.nuvroCliBin()
    const source = location.nuvroCliSource(bin)
    const run = await spawnNuvroCliAsync(['--version'], { timeoutMs: PROBE_TIMEOUT_MS })
    const { version, operatorDetail } = summarizeNuvroCliProbe(run)
    const about = {
      bin,
      source,
      installCommand: NUVRO_CLI_INSTALL_COMMAND,
      verifyCommand: NUVRO_CLI_VERIFY_COMMAND,
    }
    if (run.ok) {
      return {
        ok: true,
        ...about,
        command: source === 'path' ? 'nuvro' : bin,
        version,
        detail: 'Installed. Keeps calendar, skills, and tasks in sync with chat.',
        operatorDetail: operatorDetail || 'nuvro --version ok',
      }
    }
    const isMissing = /ENOENT|not found|spawn/i.test(run.error || run.output)
    return {
      ok: false,
      ...about,
      command: bin,
      detail: isMissing
        ? 'Not installed yet. Add it once so calendar, skills, and tasks answer faster in chat.'
        : 'Could not verify the install. Tap Install, then Check again.',
      operatorDetail: operatorDetail || 'nuvro --version failed',
    }
  }

  async function checkNuvroCliReadiness(): Promise<NuvroCliReadiness> {
    const own = asked ?? probe()
    asked = own
    const found = await own
    if (asked === own) known = found
    return found
  }

  /** After an installation the next check looks again. */
  function forgetNuvroCliReadiness(): void {
    asked = undefined
    known = null
  }

  return {
    checkNuvroCliReadiness,
    forgetNuvroCliReadiness,
    /** Null until a check has ended; never starts anything. */
    peekNuvroCliReadiness: () => known,

    /** For the settings, where a failure isn't believed twice: the person may have installed it by hand. */
    async recheckNuvroCli(): Promise<Pick<NuvroCliReadiness, 'ok' | 'detail'>> {
      if (known?.ok === false) forgetNuvroCliReadiness()
      const { ok, detail } = await checkNuvroCliReadiness()
      return { ok, detail }
    },
  }
}

export function summarizeNuvroCliProbe({ output, error }: Pick<NuvroCliRun, 'output' | 'error'>) {
  const versionLine = output.split('\n').find(line => line.trim()) ?? ''
  return {
    version: /\b\d+\.\d+\.\d+\b/.exec(versionLine)?.[0] ?? '',
    operatorDetail: versionLine || error,
  }
}
