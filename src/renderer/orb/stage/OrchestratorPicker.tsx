import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Backend } from '../../../types'
import { cloudEngineOptions, engineOptions, useEnginesState } from '../../engines'
import { isOffered } from '../../engines/offeredEngines'
import { perWindow, useWorkbench } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { orchestratorLabel } from './model/labels'

const ENGINE_KEY = 'tarquen:orb-engine:v1'

/** Until the person chooses one, the orb thinks with the engine of new chats. */
export const orbEngineOf = perWindow(() => {
  const stored = windowStorage.read(ENGINE_KEY)
  return createStore<{ engine?: Backend }>(() => (isOffered(stored) ? { engine: stored } : {}))
})

export function OrchestratorPicker() {
  const choice = orbEngineOf(useWorkbench())
  const { defaults, models, readiness, cloud } = useEnginesState(state => state)
  const chosen = useStore(choice).engine ?? defaults.backend
  const modelOf: Partial<Record<Backend, string>> = {
    codex: defaults.codexModel,
    devin: defaults.devinModel,
    antigravity: defaults.antigravityModel,
  }
  const engines = [...engineOptions(readiness), ...cloudEngineOptions(cloud)].filter(
    ({ id, ready }) => id === chosen || ready !== false,
  )

  function choose(engine: string): void {
    if (!isOffered(engine)) return
    windowStorage.write(ENGINE_KEY, engine)
    choice.setState({ engine })
  }

  return (
    <select
      className="orb-stage-engine"
      aria-label="Engine of the orb"
      value={chosen}
      onChange={event => choose(event.target.value)}
    >
      {engines.map(engine => (
        <option key={engine.id} value={engine.id}>
          {orchestratorLabel(engine, defaults.claudeModel, models.claude, modelOf[engine.id])}
        </option>
      ))}
    </select>
  )
}
