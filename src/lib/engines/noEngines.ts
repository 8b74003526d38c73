import type { CliReadiness, EngineReadiness } from '../../types'

const notLookedAt: EngineReadiness = {
  ok: false,
  status: 'unknown',
  command: '',
  detail: '',
  auth: null,
  authDetail: '',
}

/** The engines that nobody has looked for. */
export const noEngines: CliReadiness = {
  claude: notLookedAt,
  codex: notLookedAt,
  cursor: {
    ok: false,
    sdkRuntime: 'signed_out',
    command: '',
    detail: '',
    operatorDetail: '',
    usesBackendKey: false,
  },
  devin: notLookedAt,
  grok: notLookedAt,
  antigravity: notLookedAt,
  muse: notLookedAt,
}
