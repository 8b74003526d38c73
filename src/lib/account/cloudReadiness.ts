/** Reads from the backend's answers where the person's cloud work can run. */
import type { NuvroReadiness, ReadyComputer } from '../../types'
import { compactIdentityField as text } from './answerValues'
import { computerReady, normalizeComputerStatus } from './computerStatus'

export interface CloudFacts {
  /** The backend's answer about the personal computer; empty when there was none. */
  personal: Record<string, unknown>
  businessComputers: ReadyComputer[]
  /** The agent that the application was started with. */
  configuredAgentId: string
  /** The agent that the project names. */
  projectAgentId: string
}

export function cloudReadiness(facts: CloudFacts): Pick<NuvroReadiness, 'cloud' | 'computers'> {
  const { personal, businessComputers } = facts
  const withAgent = businessComputers.filter(({ agentId }) => agentId)
  const business = withAgent.find(({ ready }) => ready) ?? withAgent[0]
  const own = personalComputer(facts)
  const agentId = own.agentId || business?.agentId || ''

  const isOwnKnown = !!personal.agent_id || personal.enabled === true
  return {
    cloud: {
      ready: agentId !== '',
      reason: reasonFor(agentId, own.ready || !!business?.ready),
      agentId,
      status: (isOwnKnown ? undefined : business?.status) ?? own.status,
      endpoint: own.endpoint || business?.endpoint || null,
    },
    computers: [own, ...businessComputers],
  }
}

function reasonFor(agentId: string, isComputerReady: boolean): string {
  if (!agentId) return 'needs Nuvro computer or project agent'
  return isComputerReady ? 'ready' : 'agent ready; computer is off'
}

function personalComputer({ personal, configuredAgentId, projectAgentId }: CloudFacts) {
  const agentId = configuredAgentId || text(personal.agent_id) || projectAgentId
  const isEnabled = personal.enabled === true
  return {
    id: agentId || 'personal',
    name: 'Personal computer',
    type: 'personal',
    ready: isEnabled && computerReady(personal.status),
    status: isEnabled ? normalizeComputerStatus(personal.status) : agentId ? 'not provisioned' : 'not set up',
    agentId,
    endpoint: text(personal.endpoint) || null,
    detail: agentId ? 'Connected to this Nuvro account.' : 'No personal computer has been created yet.',
  } satisfies ReadyComputer
}
