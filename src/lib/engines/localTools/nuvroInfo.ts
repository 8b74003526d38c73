import type { NuvroCli } from '../../productCli/nuvroCli'

const TIMEOUT_MS = 3500

export type RunNuvroInfoCommand = (cwd: string, args: string[], timeoutMs?: number) => Promise<string>

/** Asks the product's command-line tool about the project; empty when it doesn't tell. */
export const createNuvroInfoCommand =
  ({ spawnNuvroCliAsync }: Pick<NuvroCli, 'spawnNuvroCliAsync'>): RunNuvroInfoCommand =>
  async (cwd, args, timeoutMs = TIMEOUT_MS) => {
    const { ok, output } = await spawnNuvroCliAsync(args, { cwd, timeoutMs })
    return ok ? output : ''
  }
