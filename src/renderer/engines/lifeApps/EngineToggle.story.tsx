import { useState } from 'react'
import type { LifeAppEngine } from '../../../types'
import { EngineToggle } from './EngineToggle'

export const Toggle = () => {
  const [engine, setEngine] = useState<LifeAppEngine>('nuvro2-pro')
  return <EngineToggle engine={engine} onChange={setEngine} />
}
