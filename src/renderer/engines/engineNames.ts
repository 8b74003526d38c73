/** What engines are called, wherever a window names one. */
import { capitalizeLabel } from '../../lib/base/text/capitalizeLabel'
import { ENGINES } from '../../lib/engines/engineFacts'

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

const ON_THIS_COMPUTER = new Map<string, string>([
  ...ENGINES.map(({ id, name }) => [id, name] as const),
  ['claude-acp', 'Claude Code'],
  ['codex-acp', 'Codex'],
  ['home', 'Olni model'],
])

export const CLOUD_ORDER: readonly string[] = [...CLOUD.keys()]
/** The others come last. */
export const LOCAL_ORDER = ['claude-acp', 'claude', 'codex', 'antigravity', 'grok', 'devin']

export const engineDisplayLabel = (id: string): string =>
  CLOUD.get(id) ?? ON_THIS_COMPUTER.get(id) ?? registryAgentName(id) ?? id

const registryAgentName = (id: string): string | undefined =>
  /^acp-registry:(.+)/.exec(id)?.[1]?.split(/[-_]/).map(capitalizeLabel).join(' ')

/** The name of a cloud tier; nothing for any other engine. */
export const cloudEngineLabel = (id: string): string | undefined =>
  id === 'nuvro' ? undefined : CLOUD.get(id)
