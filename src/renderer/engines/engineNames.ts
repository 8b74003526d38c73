/** What engines are called, wherever a window names one. */
import { capitalizeLabel } from '../../lib/base/text/capitalizeLabel'

/** Tiers of the cloud, in the order in which a picker shows them. The second half of each pair of ids is an older one. */
const CLOUD = new Map([
  ['nuvro2-fast', 'Nuvro 2 Fast'],
  ['nuvro-fast', 'Nuvro 2 Fast'],
  ['nuvro2-pro', 'Nuvro 2 Pro'],
  ['nuvro-pro', 'Nuvro 2 Pro'],
  ['nuvro2-max', 'Nuvro 2 Max'],
  ['nuvro-max', 'Nuvro 2 Max'],
  ['nuvro-api', 'Nuvro 2 Pro'],
  ['nuvro', 'Cloud workspace'],
])

const ON_THIS_COMPUTER = new Map([
  ['claude-acp', 'Claude Code'],
  ['claude', 'Claude'],
  ['codex', 'Codex'],
  ['antigravity', 'Antigravity'],
  ['grok', 'Grok'],
  ['devin', 'Devin'],
])

const WITHOUT_A_PLACE = new Map([
  ['codex-acp', 'Codex'],
  ['cursor', 'Cursor'],
  ['muse', 'Muse'],
  ['home', 'Olni model'],
])

export const CLOUD_ORDER: readonly string[] = [...CLOUD.keys()]
export const LOCAL_ORDER: readonly string[] = [...ON_THIS_COMPUTER.keys()]

export const engineDisplayLabel = (id: string): string =>
  CLOUD.get(id) ?? ON_THIS_COMPUTER.get(id) ?? WITHOUT_A_PLACE.get(id) ?? registryAgentName(id) ?? id

const registryAgentName = (id: string): string | undefined =>
  /^acp-registry:(.+)/.exec(id)?.[1]?.split(/[-_]/).map(capitalizeLabel).join(' ')

/** The name of a cloud tier; nothing for any other engine. */
export const cloudEngineLabel = (id: string): string | undefined =>
  id === 'nuvro' ? undefined : CLOUD.get(id)
