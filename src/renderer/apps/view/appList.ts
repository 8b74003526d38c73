import { useEffect } from 'react'
import { useStore } from 'zustand'
import { perWindow, useWorkbench } from '../../frame'
import { type AppList, createAppsModel } from './appsModel'

export const appsModelOf = perWindow(({ bridge }) => createAppsModel(bridge))

/** The apps of a project, read again for each screen. Undefined until the first answer. */
export function useAppList(projectPath = ''): AppList | undefined {
  const model = appsModelOf(useWorkbench())
  useEffect(() => void model.readList(projectPath), [model, projectPath])
  return useStore(model.state, ({ lists }) => lists[projectPath])
}
