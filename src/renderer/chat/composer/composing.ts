/** What every composer of a window shares. The page's start makes it once and puts a `ComposingProvider` around its screens. */
import { createContext, useContext } from 'react'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { EngineChoice } from '../model'
import { type Attaching, createAttaching } from './attachments/attaching'
import { createSkills, type Skills } from './commands/skills'
import { createInputLatency, type MeasureInputLatency } from './measures/inputLatency'

export interface Composing {
  skills: Skills
  attaching: Attaching
  measureInputLatency: MeasureInputLatency
  /** What the person has chosen for the next message of a chat, by thread id. */
  picks: StoreApi<Record<string, Partial<EngineChoice>>>
}

export const createComposing = ({ bridge }: { bridge: Bridge }): Composing => ({
  skills: createSkills(bridge),
  attaching: createAttaching(bridge),
  measureInputLatency: createInputLatency(bridge),
  picks: createStore(() => ({})),
})

const ComposingContext = createContext<Composing | null>(null)
export const ComposingProvider = ComposingContext.Provider

export function useComposing(): Composing {
  const composing = useContext(ComposingContext)
  if (!composing) throw new Error('There is no ComposingProvider around this component.')
  return composing
}
