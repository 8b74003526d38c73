import { createContext, useContext } from 'react'
import { useStore } from 'zustand'
import type { Engines, EnginesState } from './createEngines'

const EnginesContext = createContext<Engines | null>(null)
export const EnginesProvider = EnginesContext.Provider

export function useEngines(): Engines {
  const engines = useContext(EnginesContext)
  if (!engines) throw new Error('There is no EnginesProvider around this component.')
  return engines
}

export const useEnginesState = <Piece>(select: (state: EnginesState) => Piece): Piece =>
  useStore(useEngines().state, select)
