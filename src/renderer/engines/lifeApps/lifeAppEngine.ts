/** Who answers questions about mail, calendar and customers. The choice holds in every window. */
import type { Backend, LifeAppEngine } from '../../../types'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen.lifeapp.engine'

export const LIFE_APP_ENGINES: readonly { value: LifeAppEngine; label: string; description: string }[] = [
  { value: 'nuvro2-fast', label: 'Nuvro 2 Fast', description: 'fast' },
  { value: 'nuvro2-pro', label: 'Pro', description: 'thinks longer' },
  { value: 'nuvro2-max', label: 'Max', description: 'deepest reasoning' },
  { value: 'codex', label: 'Codex', description: 'runs on this computer' },
  { value: 'claude-acp', label: 'Claude Code', description: 'local, full tools' },
]

export function readLifeAppEngine(): LifeAppEngine {
  const stored = windowStorage.read(KEY)
  return LIFE_APP_ENGINES.find(({ value }) => value === stored)?.value ?? 'nuvro2-fast'
}

/** For a turn that only reads. Claude can be held to that as a program of its own, and not through its adapter. */
export function engineThatReads(): Backend {
  const engine = readLifeAppEngine()
  return engine === 'claude-acp' ? 'claude' : engine
}

export const writeLifeAppEngine = (engine: LifeAppEngine): void => windowStorage.write(KEY, engine)
