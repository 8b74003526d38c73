import type { Backend } from '../../../types'
import { canStepIn, cloudEngineOptions, type Engines, engineOptions } from '../../engines'
import { modelProviderOf } from '../../engines/engineSettings'

/** Codex, if it can run. Otherwise the engine of new chats, or else any that can work. */
export async function engineForWork({ state, checkReadiness }: Pick<Engines, 'state' | 'checkReadiness'>) {
  if (!state.getState().readiness?.codex?.ok) await checkReadiness()
  const { defaults, readiness, cloud } = state.getState()
  const local = engineOptions(readiness)
  const others = [...local, ...cloudEngineOptions(cloud)].filter(canStepIn)
  const other = others.find(({ id }) => id === defaults.backend) ?? others[0]
  const isMissing = local.some(({ id, ready }) => id === 'codex' && ready === false)
  const targetBackend: Backend = (isMissing && other?.id) || 'codex'
  const provider = modelProviderOf(targetBackend)
  const engineModel = provider && defaults[`${provider}Model`]
  return { targetBackend, codexModel: defaults.codexModel, engineModel }
}
