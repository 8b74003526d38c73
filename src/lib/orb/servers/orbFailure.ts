import { clipText } from '../../base/text/plainText'
import { NUVRO_CLI_INSTALL_COMMAND } from '../../productCli/installCommand'
import { TEAM_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'

export const START_TIMEOUT_MS = 20_000
const LONGEST_DETAIL = 160

const LINES = {
  not_installed: "Nuvro isn't installed on this Mac, so the orb can't start.",
  too_old: 'Your Nuvro is too old to show the orb. The orb needs Nuvro 2.10 or newer.',
  timeout: `The orb didn't start within ${START_TIMEOUT_MS / 1000} seconds.`,
  stopped: 'The orb stopped before it was ready.',
  not_local: 'The orb was stopped because it would have been reachable from your wifi.',
  not_trusted: TEAM_NOT_TRUSTED,
}

export interface OrbFailure {
  ok: false
  reason: keyof typeof LINES
  /** One sentence for the person. */
  line: string
  installCommand: string
  /** The port of a server that was refused. */
  port?: number
}

/** The last line that a stopped server has printed tells the reason. */
export function orbFailure(reason: OrbFailure['reason'], printed = ''): OrbFailure {
  const detail = clipText(printed.trim().split('\n').at(-1)!.trim(), LONGEST_DETAIL)
  return {
    ok: false,
    reason,
    line: reason === 'stopped' && detail ? `The orb couldn't start: ${detail}` : LINES[reason],
    installCommand: ['not_local', 'not_trusted'].includes(reason) ? '' : NUVRO_CLI_INSTALL_COMMAND,
  }
}
