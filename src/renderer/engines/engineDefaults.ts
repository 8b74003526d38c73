/** How new chats begin, and how the person wants each engine to work. Kept in the window's storage for all windows. */

import { oneOf } from '../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../lib/base/json/json'
import { FALLBACK_RECOMMENDED } from '../../lib/engines/catalog/builtInModels'
import { normalizeModelId } from '../../lib/engines/catalog/modelIds'
import { currentClaudeModelId } from '../../lib/engines/claude/claudeModels'
import { CODEX_REASONING_EFFORTS, CODEX_SPEED_MODES } from '../../lib/engines/codex/codexSettings'
import type { ModelCatalog } from '../../types'
import type { EngineDefaults } from '../chat/model'
import { windowStorage } from '../windowStorage'
import { catalogRecommendedModel } from './catalog/modelCatalog'
import { isOffered } from './offeredEngines'

export const ENGINE_DEFAULTS_KEY = 'tarquen:engine-defaults:v1'
const CODEX_MIGRATION_KEY = 'tarquen:codex-default-moved:v1'

export const CLAUDE_EFFORTS = [...CODEX_REASONING_EFFORTS, 'max'] as const

export function normalizeEngineDefaults(raw: unknown): EngineDefaults {
  const stored = isRecord(raw) ? raw : {}
  return {
    backend: isOffered(stored.backend) ? stored.backend : 'claude',
    codexModel: modelOr(FALLBACK_RECOMMENDED.codex, stored.codexModel, /^(?:gpt-|codex)/),
    claudeModel: currentClaudeModelId(modelOr(FALLBACK_RECOMMENDED.claude, stored.claudeModel, /^claude-/)),
    devinModel: modelOr(FALLBACK_RECOMMENDED.devin, stored.devinModel),
    antigravityModel: modelOr(FALLBACK_RECOMMENDED.antigravity, stored.antigravityModel),
    claudeEffortByModel: effortsByModel(stored.claudeEffortByModel),
    codexReasoningEffort: oneOf(CODEX_REASONING_EFFORTS, stored.codexReasoningEffort) ?? 'medium',
    codexSpeedMode: oneOf(CODEX_SPEED_MODES, stored.codexSpeedMode) ?? 'standard',
  }
}

export const readEngineDefaults = (): EngineDefaults => normalizeEngineDefaults(storedDefaults())

export const writeEngineDefaults = (defaults: EngineDefaults): void =>
  windowStorage.write(ENGINE_DEFAULTS_KEY, JSON.stringify(defaults))

/** A person who never chose a Codex model gets the catalog's recommendation, once. */
export function followRecommendedCodexModel(catalog: ModelCatalog): void {
  const stored = storedDefaults()
  const defaults = normalizeEngineDefaults(stored)
  const recommended = catalogRecommendedModel(catalog, 'codex')
  const builtIn = FALLBACK_RECOMMENDED.codex
  const isFirstTime = recommended !== undefined && windowStorage.read(CODEX_MIGRATION_KEY) === null
  if (isFirstTime) windowStorage.write(CODEX_MIGRATION_KEY, '1')
  const chosen = isRecord(stored) ? stored.codexModel : undefined
  const isUnchosen = chosen === undefined || chosen === builtIn
  writeEngineDefaults(isFirstTime && isUnchosen ? { ...defaults, codexModel: recommended } : defaults)
}

const storedDefaults = (): unknown => jsonOf(windowStorage.read(ENGINE_DEFAULTS_KEY) ?? '')

function modelOr(builtIn: string, value: unknown, form = /^/): string {
  const id = normalizeModelId(value)
  return id && form.test(id) ? id : builtIn
}

const effortsByModel = (raw: unknown): EngineDefaults['claudeEffortByModel'] =>
  Object.fromEntries(
    Object.entries(isRecord(raw) ? raw : {}).flatMap(([model, value]) => {
      const effort = oneOf(CLAUDE_EFFORTS, value)
      return effort && normalizeModelId(model) ? [[model, effort]] : []
    }),
  )
