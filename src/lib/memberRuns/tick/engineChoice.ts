/**
 * The engine of a keep-working tick. Nobody watches it, so where the teammate's own model can't be used it moves to the
 * cloud engine's fast lane instead of failing again and again.
 */

import { type Fields, recordOf, textOf } from '../../base/json/fields'
import {
  activeMemberEngineHold,
  type EngineHold,
  limitFromReceipt,
  modelSelectionHold,
} from '../../members/brain/engineHolds'
import { readJsonFileAsync } from '../../projects/ownFiles'
import { nuvroFallbackEnv } from '../lanes'
import { nuvroLane } from '../lanes/nuvroLane'
import { type AlwaysOnCodexPlan, resolveAlwaysOnCodex } from '../learning/alwaysOnCodex'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { readLatest } from '../receipt/writePayload'
import { type Brain, sanitizeModelId } from './command/brain'
import type { Tick } from './tick'

export interface ModelBlock {
  model: string
  at: string
}

export interface EngineChoice {
  brain: Brain
  /** A keep-working tick whose Codex model nobody has named by hand. */
  isAutomatic: boolean
  /** The model named by hand has been refused: the person must choose another. */
  modelBlock?: ModelBlock | null
  hold?: EngineHold
  codexPlan?: AlwaysOnCodexPlan
  /** Set when the tick has moved to the fast lane. */
  fallbackEnv?: NodeJS.ProcessEnv
}

export async function chooseEngine(tick: Tick, asked: Brain): Promise<EngineChoice> {
  const { root, member, options } = tick
  if (!tick.mayWrite || !options.keepWorking) return { brain: asked, isAutomatic: false }

  const latest = await readLatest(root, member)
  const { members } = recordOf(await readJsonFileAsync(projectMemberLoopsStatePath(root)))
  const row = recordOf(recordOf(members)[member])
  const enabledAt = textOf(row.enabledAt) || null
  if (asked.agent === 'codex' && options.namesCodexModel) {
    const modelBlock = modelSelectionHold(latest, asked.codexModel, enabledAt)
    return { brain: asked, isAutomatic: false, modelBlock }
  }

  const brain = options.namesModel ? asked : withSavedModel(asked, recordOf(row.continuousChoice))
  const { agent, model } = brain
  const hold = activeHold(
    brain,
    [newestLimit(latest), latest.preferred_engine_hold, row.engineLimit],
    enabledAt,
  )
  const choice = { brain, isAutomatic: true, hold }
  if (!model) return onFastLane(tick, choice, 'No teammate model is set.')
  if (hold && !isFastLane(brain))
    return onFastLane(tick, choice, `The teammate model ${model} is unavailable.`)
  if (agent !== 'codex') return choice

  const codexPlan = await resolveAlwaysOnCodex(tick, {
    binary: options.codexBin,
    model,
    previous: latest.always_on_codex,
    enabledAt,
    effort: brain.codexEffort,
  })
  const planned = {
    ...choice,
    codexPlan,
    brain: { ...brain, codexModel: model, codexEffort: codexPlan.effort },
  }
  return codexPlan.available
    ? planned
    : onFastLane(tick, planned, `Codex cannot use the teammate model ${model}.`)
}

export const isFastLane = ({ agent, model }: Brain): boolean =>
  agent === 'nuvro' && nuvroLane(model) === 'fast'

function withSavedModel(brain: Brain, saved: Fields): Brain {
  const model = saved.agent === brain.agent && sanitizeModelId(textOf(saved.model), true)
  if (!model) return brain
  return {
    ...brain,
    model,
    modelSource: 'saved_teammate',
    ...(brain.agent === 'devin' && { devinModel: model }),
  }
}

/** The words of an older tick's engine must not make a limit of a later failure. */
function newestLimit(latest: Fields): EngineHold | null {
  const isOlder =
    Date.parse(textOf(recordOf(latest.agent).finished_at)) < Date.parse(textOf(latest.started_at))
  return isOlder ? null : limitFromReceipt(latest)
}

/** Switching the member on again lifts every hold. */
function activeHold(brain: Brain, stored: unknown[], enabledAt: string | null): EngineHold | undefined {
  return stored
    .map(recordOf)
    .map(({ engine, model, at, unavailable }) => ({
      engine: engine === 'antigravity' ? 'agy' : textOf(engine),
      model: textOf(model) || null,
      at: textOf(at),
      ...(unavailable === true && { unavailable: true as const }),
    }))
    .find(hold => activeMemberEngineHold(brain, hold) && !(Date.parse(hold.at) < Date.parse(enabledAt ?? '')))
}

async function onFastLane(tick: Tick, choice: EngineChoice, reason: string): Promise<EngineChoice> {
  console.error(`${reason} Using Nuvro Fast.`)
  return {
    ...choice,
    brain: { ...choice.brain, agent: 'nuvro', model: 'fast', modelSource: 'nuvro_credit_fallback' },
    fallbackEnv: await nuvroFallbackEnv(tick),
  }
}
