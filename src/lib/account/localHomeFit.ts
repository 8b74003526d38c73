import { join } from 'node:path'
import type { LocalModelFit } from '../../types'
import { tarquenDir } from '../application/dataFolder'
import type { AgentPathEnv } from '../base/process/agentPathEnv'
import { modelCacheRoot } from '../homePlayer/setup/modelCache'

type Fit = Omit<LocalModelFit, 'models'>

export interface LocalHomeFitNeeds {
  home: string
  agentPathEnv: AgentPathEnv
  /** Looks at this computer, and at the free space where a folder is or would be. */
  inspectLocalHardware: (options: { storagePath: string }) => Promise<Fit['hardware']>
  localModelCompatibility: (hardware: Fit['hardware']) => Omit<Fit, 'hardware'>
}

/** Whether the on-device model fits: its runtime and its weights lie in two places, perhaps on two disks. */
export function createLocalHomeFit({ home, agentPathEnv, ...model }: LocalHomeFitNeeds) {
  return async function localHomeFit(): Promise<Fit> {
    const weights = modelCacheRoot(agentPathEnv(), home)
    const [hardware, elsewhere] = await Promise.all([
      model.inspectLocalHardware({ storagePath: join(tarquenDir(home), 'home-player') }),
      model.inspectLocalHardware({ storagePath: weights }),
    ])
    const [here, there] = [hardware, elsewhere].map(model.localModelCompatibility) as [Fit, Fit]
    // What is wrong with the computer itself is wrong in both places, and is told once.
    const reasons = new Map([...here.reasons, ...there.reasons].map(reason => [reason.message, reason]))
    return {
      hardware,
      compatible: here.compatible && there.compatible,
      reasons: [...reasons.values()],
      warnings: [...new Set([...here.warnings, ...there.warnings])],
    }
  }
}
