import type { Bridge } from '../../../../bridge/page'
import type { ClaudeLoginResult, CodexLoginResult } from '../../../types'
import { thrownText } from '../../settings/thrownText'

export type LoginResult = ClaudeLoginResult | CodexLoginResult

const EVERY_MS = 1000

interface LoginPollNeeds {
  bridge: Pick<Bridge, 'getClaudeLoginStatus' | 'getCodexLoginStatus'>
  engine: 'claude' | 'codex'
  loginId: string
  show: (result: LoginResult) => void
  refreshAccounts: () => Promise<unknown>
}

/** Follows an engine's own sign-in until it ends. Returns what stops that. */
export function pollEngineLoginStatus({ bridge, engine, loginId, show, refreshAccounts }: LoginPollNeeds) {
  const ask = engine === 'claude' ? bridge.getClaudeLoginStatus : bridge.getCodexLoginStatus
  let isStopped = false
  let shownOutput: string | undefined
  let timer = setTimeout(poll, EVERY_MS)

  async function read(): Promise<LoginResult> {
    const result = await ask({ loginId })
    if (!result) return failure('Could not read sign-in status.')
    if (result.pending || isStopped) return result
    return refreshAccounts().then(
      () => result,
      error => (result.ok ? failedUpdate(error) : result),
    )
  }

  async function poll(): Promise<void> {
    const result = await read().catch(failedUpdate)
    if (isStopped) return
    if (!result.pending || result.output !== shownOutput) show(result)
    shownOutput = result.output
    if (result.pending) timer = setTimeout(poll, EVERY_MS)
  }

  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

const failure = (error: string): LoginResult => ({ ok: false, pending: false, error })
const failedUpdate = (error: unknown) => failure(thrownText(error, 'Could not update account status.'))
