/** An engine's four tools on a cloud computer. The sign-in stays here: the engine never talks to the backend. */
import type { CloudBinding, Result } from '../../../types'
import { accountOwner } from '../../backend/accountOwner'
import { statusOfError } from '../../backend/apiCallTelemetry'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { refuse } from '../../base/answers'
import { type Fields, recordOf } from '../../base/json/fields'
import { cloudBinding } from '../../engines/acp/cloudProject'
import { cutAnswer, plainError } from './answerTexts'
import { CLOUD_TOOL_NAMES, type CloudToolName, NOT_CONNECTED } from './cloudToolTable'
import { type CloudAccount, type ComputerWakesNeeds, createComputerWakes } from './computerWakes'
import { TOOL_REQUESTS } from './toolRequests'

const FILE_TIMEOUT_MS = 30_000
const ASLEEP = 409
const OF_ANOTHER = 'The person for whom this chat works is no longer signed in to Nuvro.'

export interface CloudToolsNeeds extends ComputerWakesNeeds {
  loadAccount: () => Promise<CloudAccount>
}

export function createCloudTools(needs: CloudToolsNeeds) {
  const { apiJson, loadAccount, logTelemetry, now = Date.now } = needs
  const wakes = createComputerWakes(needs)

  async function connect(target: unknown): Promise<[CloudAccount, CloudBinding]> {
    const binding = cloudBinding(target)
    if (!binding) throw new Error(NOT_CONNECTED)
    const account = await loadAccount()
    if (!account.authToken) throw new Error('Sign in to Nuvro to use the cloud computer.')
    const { owner } = recordOf(target)
    if (owner !== undefined && owner !== accountOwner(account)) throw new Error(OF_ANOTHER)
    return [account, binding]
  }

  async function run(name: string, args: Fields, target: unknown): Promise<string> {
    if (!CLOUD_TOOL_NAMES.has(name)) throw new Error(`Unknown cloud tool: ${name}`)
    const [account, binding] = await connect(target)
    const { route, textOf, wakes: needsComputer, ...request } = TOOL_REQUESTS[name as CloudToolName](args)
    const send = () =>
      apiJson(account.backendUrl, workspaceRoute(binding) + route, {
        token: account.authToken,
        timeoutMs: FILE_TIMEOUT_MS,
        ...request,
      })

    const answer = await send().catch(async error => {
      if (needsComputer && statusOfError(error) === ASLEEP && (await wakes.wake(account, binding)))
        return send()
      throw error
    })
    if (needsComputer) wakes.trust(binding)
    return cutAnswer(textOf(answer))
  }

  return {
    /** On the computer that the chat is connected to. Never fails. */
    async call(name: string, args: unknown, target: unknown): Promise<Result<{ text?: string }>> {
      const startedAt = now()
      const tool = CLOUD_TOOL_NAMES.has(name) ? name : 'unknown'
      const log = (facts: Fields) =>
        logTelemetry('cloud_tool_call', { tool, durationMs: now() - startedAt, ...facts })
      try {
        const text = await run(name, recordOf(args), target)
        log({ ok: true, textLen: text.length })
        return { ok: true, text }
      } catch (error) {
        log({ ok: false, textLen: 0, status: statusOfError(error) || undefined })
        return refuse(plainError(error))
      }
    },

    /** Never fails. */
    async wakeComputer(target: unknown): Promise<Result> {
      try {
        const [account, binding] = await connect(target)
        const isUp = wakes.isTrusted(binding) || (await wakes.wake(account, binding))
        return isUp ? { ok: true } : refuse('The cloud computer did not start. Try again.')
      } catch (error) {
        return refuse(plainError(error))
      }
    },
  }
}
