import { delimiter, join } from 'node:path'
import { firstExistingFileAsync } from '../../base/process/findExecutable'
import { ENTRY_SCRIPT } from '../../productCli/cliLocation'
import type { NuvroCli } from '../../productCli/nuvroCli'

export const NUVRO_INIT_TIMEOUT_MS = 60_000

/** Asks nothing, hires nobody, and draws the project's map from its real folders. Older releases ignore the options. */
const INIT = ['init', '--yes', '--minimal', '--with-adapters', '--with-skills']

export interface NuvroInitNeeds {
  home: string
  env: NodeJS.ProcessEnv
  nuvroCliCheckout: string
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'spawnNuvroCliAsync' | 'agentPathEnv'>
  initTimeoutMs?: number
}

/** Lets the product's command-line tool set up a folder. */
export function createNuvroInit(needs: NuvroInitNeeds) {
  const { home, env, nuvroCliCheckout, nuvroCli, initTimeoutMs = NUVRO_INIT_TIMEOUT_MS } = needs

  /** An installed tool can be any release, so it only serves when the application has none of its own. */
  function places(): string[] {
    const chosen = env.TARQUEN_NUVRO_BIN?.trim()
    if (chosen) return [chosen]
    const own = nuvroCli.nuvroCliBin()
    return [
      ...(own === 'nuvro' ? [] : [own]),
      '/usr/local/bin/nuvro',
      '/opt/homebrew/bin/nuvro',
      join(home, '.local/bin/nuvro'),
      ...(nuvroCliCheckout ? [join(nuvroCliCheckout, 'bin')] : []),
      ...(env.PATH ?? '')
        .split(delimiter)
        .filter(Boolean)
        .map(folder => join(folder, 'nuvro')),
    ]
  }

  /** A place may be the tool itself or the folder that holds it. */
  const findNuvroBinary = (): Promise<string> =>
    firstExistingFileAsync(
      places().flatMap(place => [place, join(place, 'nuvro'), join(place, ENTRY_SCRIPT)]),
    )

  return {
    /** Whether the tool was found and ended well. What it made is for the caller to look at. */
    async runNuvroInit(projectPath: string): Promise<boolean> {
      const bin = await findNuvroBinary()
      if (!bin) return false
      const { ok } = await nuvroCli.spawnNuvroCliAsync(INIT, {
        bin,
        cwd: projectPath,
        env: { ...nuvroCli.agentPathEnv(), NUVRO_NO_INTERACTIVE: '1', NUVRO_SKIP_UPDATE_CHECK: '1' },
        timeoutMs: initTimeoutMs,
      })
      return ok
    },
  }
}
