import { createContext, useContext } from 'react'
import { useStore } from 'zustand'
import type { Project } from '../../../types'
import type { Place } from '../navigation/navigation'
import type { Workbench } from './workbench'

const WorkbenchContext = createContext<Workbench | null>(null)
export const WorkbenchProvider = WorkbenchContext.Provider

export function useWorkbench(): Workbench {
  const workbench = useContext(WorkbenchContext)
  if (!workbench) throw new Error('There is no WorkbenchProvider around this component.')
  return workbench
}

/** One piece of where the person is. */
export const usePlace = <Piece>(select: (place: Place) => Piece): Piece =>
  useStore(useWorkbench().navigation.state, ({ place }) => select(place))

export function useActiveProject(): Project | undefined {
  const projectId = usePlace(place => place.projectId)
  return useStore(useWorkbench().projects.state, ({ list }) => list?.find(({ id }) => id === projectId))
}
