import { useEffect, useRef, useState } from 'react'
import type { AppDescriptor, NativeProblemRun } from '../../types'
import { openApp } from '../apps/navigation/openApp'
import { useWorkbench } from '../frame'
import { useStableCallback } from '../ui'
import { toolErrorText } from '../ui/plainErrorText'

interface BuiltApp {
  app?: AppDescriptor
  projectPath?: string
  error?: string
  isChecking?: boolean
}

/**
 * A merged build counts as an app only if the catalog contains exactly that build. Needs a new `key` for each state of
 * the run.
 */
export function useBuiltApp({ runId, sourceThreadId = '', stage }: NativeProblemRun) {
  const workbench = useWorkbench()
  const { bridge, navigation, projects } = workbench
  const [built, setBuilt] = useState<BuiltApp>({ isChecking: stage === 'merged' })
  const isShown = useRef(true)

  const check = useStableCallback(async (failure: string): Promise<BuiltApp> => {
    setBuilt(known => ({ ...known, isChecking: true }))
    const found = await bridge.resolveBuiltApp({ runId, sourceThreadId }).then(
      ({ ok, app, projectPath, error }): BuiltApp =>
        ok && app && projectPath ? { app, projectPath } : { error: error || 'This app is unavailable.' },
      () => ({ app: built.app, error: failure }),
    )
    setBuilt(found)
    return found
  })

  useEffect(() => {
    isShown.current = true
    if (stage === 'merged') void check('This app could not be checked.')
    return () => {
      isShown.current = false
    }
  }, [stage, check])

  return {
    ...built,

    async open(): Promise<void> {
      const { app, projectPath } = await check('This app could not be opened.')
      if (!app || !projectPath || !isShown.current) return
      const project = projects.state.getState().list?.find(({ path }) => path === projectPath)
      if (project && project.id !== navigation.state.getState().place.projectId)
        navigation.go({ projectId: project.id, threadId: '' })
      openApp(workbench, app.slug)
    },

    async stop(): Promise<void> {
      const error = await bridge.stopProblemLoop({ runId }).then(
        ({ ok, error }) => (ok ? '' : toolErrorText(error, 'Could not stop this build.')),
        () => 'Could not stop this build. Try again.',
      )
      setBuilt({ error })
    },
  }
}
