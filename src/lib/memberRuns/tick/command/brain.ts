/** Which engine and model a tick runs: the command line wins over the environment, the member's file and the roster. */
import { currentClaudeModelId } from '../../../engines/claude/claudeModels'
import { AGENT_ENGINES } from '../../../engines/engineFacts'
import type { CommandLine } from './commandLine'
import type { EngineDefaults } from './memberDefaults'

const AGENTS = [...AGENT_ENGINES, 'agy', 'nuvro'] as const
export type Agent = (typeof AGENTS)[number]

/** A model tells its engine. */
const FAMILIES: [beginning: RegExp, agent: Agent][] = [
  [/^claude[-.]/i, 'claude'],
  [/^gemini[-.]/i, 'agy'],
  [/^grok[-.]/i, 'grok'],
  [/^swe([-.]|$)/i, 'devin'],
]

export interface Brain {
  agent: Agent
  /** For the cloud engine, its lane. */
  model: string | null
  modelSource:
    | ('flag' | 'session_env' | 'member_frontmatter' | 'roster' | 'default')
    | ('saved_teammate' | 'nuvro_credit_fallback')
  codexModel: string
  codexEffort: string
  devinModel: string
}

export interface BrainSources {
  line: CommandLine
  env: NodeJS.ProcessEnv
  frontMatter: EngineDefaults
  /** Only asked when nothing is pinned. */
  askRoster(): EngineDefaults | null
  /** Where nobody has chosen. */
  usualAgent: Agent
}

export function resolveBrain({ line, env, frontMatter, askRoster, usualAgent }: BrainSources) {
  const isLiveProof = line.has('--live-proof')
  const keepExactly = line.has('--keep-working') && !isLiveProof
  const pinnedAgent =
    line.value('--agent') || (isLiveProof ? 'codex' : env.TARQUEN_MEMBER_OPERATE_AGENT || frontMatter.agent)
  const picks = [
    ['flag', line.value('--model')],
    ['session_env', env.TARQUEN_MEMBER_OPERATE_MODEL],
    ['member_frontmatter', frontMatter.model],
  ] as const
  const [pickSource = 'default', pick] = picks.find(([, model]) => model) ?? []
  const pinnedModel = sanitizeModelId(pick, keepExactly)
  const family = FAMILIES.find(([beginning]) => beginning.test(pinnedModel ?? ''))?.[1]

  const isPinned = Boolean(pinnedAgent || pinnedModel)
  const roster = isPinned ? null : askRoster()
  const agent = agentNamed(pinnedAgent || roster?.agent || family || (isPinned ? 'codex' : usualAgent))
  const model = pinnedModel ?? sanitizeModelId(roster?.model, keepExactly)
  const codexCanServe = agent === 'codex' && (!family || family === 'grok')
  const brain: Brain = {
    agent,
    model,
    modelSource: pinnedModel ? pickSource : model ? 'roster' : 'default',
    codexModel:
      line.value('--codex-model') ||
      (codexCanServe && model) ||
      env.TARQUEN_MEMBER_OPERATE_CODEX_MODEL ||
      env.TARQUEN_LOCAL_CODEX_IMPROVE_MODEL ||
      'gpt-5.6-sol',
    codexEffort:
      line.value('--codex-effort') ||
      frontMatter.effort ||
      (agent === 'codex' && roster?.effort) ||
      env.TARQUEN_MEMBER_OPERATE_CODEX_EFFORT ||
      env.TARQUEN_LOCAL_CODEX_IMPROVE_REASONING ||
      'high',
    devinModel:
      line.value('--devin-model') ||
      (agent === 'devin' && pinnedModel) ||
      env.TARQUEN_MEMBER_OPERATE_DEVIN_MODEL ||
      'swe-2-max',
  }
  const origin = roster ? 'roster' : isPinned ? 'pin' : 'default'
  const engine = model ? `${agent} ${model}` : agent
  return { brain, engineLine: `Engine for ${line.member}: ${engine} (from ${origin}).` }
}

/** An old line in a member's file must not keep it on a retired and costlier model, unless it is kept exactly. */
export function sanitizeModelId(value: string | undefined, keepExactly: boolean): string | null {
  const id = value?.trim() ?? ''
  if (!/^[a-z\d][\w.:/-]{0,99}$/i.test(id)) return null
  return keepExactly ? id : currentClaudeModelId(id)
}

function agentNamed(value: string): Agent {
  const name = value.trim().toLowerCase()
  return name === 'antigravity' ? 'agy' : (AGENTS.find(agent => agent === name) ?? 'codex')
}
