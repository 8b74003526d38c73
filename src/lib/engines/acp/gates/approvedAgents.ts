import { hasText, listOf, recordOf, textOf } from '../../../base/json/fields'

/** The agents that a product exposure receipt lets run: none, unless all of it can be trusted. Pages use this too. */
export function approvedAgentsOf(exposure: unknown): { id: string; label: string }[] {
  const { ok, approvedLiveProved, noAgentStarted, sourceFreshness, approvedRegistryAgents } =
    recordOf(exposure)
  const isTrusted = [ok, approvedLiveProved, noAgentStarted, recordOf(sourceFreshness).ok].every(
    is => is === true,
  )
  return listOf(isTrusted && approvedRegistryAgents)
    .map(recordOf)
    .filter(
      agent =>
        agent.approvedForDesktop === true &&
        agent.liveProofStatus === 'live_proved' &&
        agent.productExposure === 'approved_for_desktop_manifest',
    )
    .flatMap(({ id, label }) => (hasText(id) ? { id, label: textOf(label) || id } : []))
}
