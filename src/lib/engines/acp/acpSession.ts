/** Opens the one session of a new agent process: the chat's earlier one where that can be had, else a new one. */

import { succeeds } from '../../base/async/outcomes'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import type { McpServer } from '../neighbours'
import type { AcpClient } from './acpClient'
import { ACP_CLIENT_STANDARD } from './clientStandard'
import type { Measure } from './phases'

/** The package runner may have to download the agent first. */
const ACP_NPX_INITIALIZE_TIMEOUT_MS = 90_000

export interface AcpSession {
  id: string
  /** The agent's whole answer, with the settings and models that it offers. */
  result: Fields
}

/** The model that a session runs, by its full id and as the agent names it. Null where the agent hasn't said. */
export interface ConfirmedModel {
  confirmedModel: string | null
  confirmedModelValue: string | null
}

export interface LostResume {
  backend: string
  resume: string
  reason: 'load_failed' | 'load_unsupported'
}

export interface SessionOptions {
  engine: { id: string; label: string }
  appVersion: string
  cwd: string
  resume?: string | null
  /** Only a new session is told. */
  model?: string
  launchCmd?: string
  mcpServers: McpServer[]
  claudeOptions?: object
  measure?: Measure
  noteResumeLost: (lost: LostResume) => void
}

export async function initializeAcpSession(
  client: Pick<AcpClient, 'request'>,
  options: SessionOptions,
): Promise<AcpSession> {
  const { engine, cwd, resume, model, mcpServers, claudeOptions } = options
  const timeoutMs = options.launchCmd === 'npx' ? ACP_NPX_INITIALIZE_TIMEOUT_MS : undefined
  function ask(phase: string, method: string, params: object): Promise<Fields> {
    const request = () => client.request(method, params, timeoutMs).then(recordOf)
    return options.measure ? options.measure(phase, request) : request()
  }

  const { protocolVersion, initialize } = ACP_CLIENT_STANDARD
  const clientInfo = { ...initialize.clientInfo, version: options.appVersion }
  const agent = await ask('initialize', 'initialize', { protocolVersion, ...initialize, clientInfo })
  const canLoad = Boolean(recordOf(agent.agentCapabilities ?? agent.capabilities).loadSession)
  const params = {
    cwd,
    mcpServers,
    ...(claudeOptions && { _meta: { claudeCode: { options: claudeOptions } } }),
  }

  if (resume) {
    const load = () => ask('session_load', 'session/load', { ...params, sessionId: resume })
    const result = canLoad && (await load().catch(() => undefined))
    // The protocol doesn't have an agent repeat the id that it was given.
    if (result) return { id: extractAcpSessionId(result) || resume, result }
    options.noteResumeLost({
      backend: engine.id,
      resume,
      reason: canLoad ? 'load_failed' : 'load_unsupported',
    })
  }

  const result = await ask('session_new', 'session/new', { ...params, ...(model && { model }) })
  const id = extractAcpSessionId(result)
  if (!id) throw new Error(`${engine.label || engine.id} did not return a session id`)
  return { id, result }
}

/** Agents take a mode by one of two methods. Answers whether this one has taken it; never fails. */
export async function setSessionMode(
  client: Pick<AcpClient, 'request'>,
  sessionId: string,
  mode: string,
  measure: Measure = (_phase, operation) => Promise.resolve(operation()),
): Promise<boolean> {
  const ask = (method: string, params: object) =>
    succeeds(measure('set_mode', () => client.request(method, { sessionId, ...params })))
  return (
    (await ask('session/set_mode', { modeId: mode })) ||
    ask('session/set_config_option', { configId: 'mode', value: mode })
  )
}

const extractAcpSessionId = (result: Fields) =>
  textOf(result.sessionId) || firstText(recordOf(result.session), ['id', 'sessionId'])
