import type { ApiJson } from '../backend/apiJson'
import { textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'

/** Finds the person's default cloud agent, for whoever hasn't been given one. */
export function createDefaultAgent(apiJson: ApiJson) {
  let known = { account: '', id: '' }

  /** Empty when the person has no agent. */
  return async function getDefaultAgentId(backendUrl: string, token = ''): Promise<string> {
    // The token stands for the person: the next one who signs in has agents of their own.
    const account = `${backendUrl}:${token}`
    if (known.id && known.account === account) return known.id
    const answer = await apiJson(backendUrl, '/api/agent/my-agents', { token, timeoutMs: 8000 })
    const id = agentIdIn(answer)
    known = { account, id }
    return id
  }
}

function agentIdIn(answer: unknown): string {
  const list = isRecord(answer) && Array.isArray(answer.my_agents) ? answer.my_agents : []
  const agents = list.filter(isRecord)
  const id = (agents.find(agent => agent.status === 'active') ?? agents[0])?.id
  return textOf(id)
}
