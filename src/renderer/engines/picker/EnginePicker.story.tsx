import { useState } from 'react'
import type { EngineDefaults } from '../../chat/model'
import { offeredModels } from '../catalog/offeredModels'
import { normalizeEngineDefaults } from '../engineDefaults'
import type { EngineOption } from '../enginePickerGroups'
import { EnginePicker } from './EnginePicker'

const engines: EngineOption[] = [
  { id: 'nuvro2-fast', label: 'Nuvro 2 Fast', ready: true },
  { id: 'claude', label: 'Claude', ready: true },
  { id: 'codex', label: 'Codex', ready: true },
  { id: 'devin', label: 'Devin', ready: false, detail: 'Install Devin to use this engine.' },
]
const defaults = normalizeEngineDefaults({ backend: 'codex' })
const { models } = offeredModels({ hidden: {}, seen: {}, defaults, now: 0 })

function Example({ offered, start }: { offered: EngineOption[]; start: EngineDefaults }) {
  const [choice, setChoice] = useState(start)
  return (
    <div style={{ paddingTop: 420 }}>
      <EnginePicker
        engines={offered}
        models={models}
        speedModes={['standard', 'fast']}
        choice={choice}
        onChange={change => setChoice({ ...choice, ...change })}
      />
    </div>
  )
}

export const Codex = () => <Example offered={engines} start={defaults} />
export const NotChecked = () => (
  <Example
    offered={[
      { id: 'claude', label: 'Claude' },
      { id: 'codex', label: 'Codex' },
    ]}
    start={{ ...defaults, backend: 'claude' }}
  />
)
