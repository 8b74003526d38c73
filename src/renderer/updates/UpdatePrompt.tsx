import { useEffect } from 'react'
import { useStore } from 'zustand'
import { perWindow, useWorkbench } from '../frame'
import { UpdateReadyPrompt } from './UpdateReadyPrompt'
import { createUpdatePrompt, isBusy, isOffered, readyVersion } from './updateOffer'

const promptOf = perWindow(({ bridge }) => createUpdatePrompt({ tarquen: bridge }))

/** Offers a new version, if there is one. Lies over the views. */
export function UpdatePrompt() {
  const workbench = useWorkbench()
  const prompt = promptOf(workbench)
  const state = useStore(prompt.store)
  useEffect(() => prompt.follow(), [prompt])
  if (!isOffered(state)) return null
  return (
    <UpdateReadyPrompt
      version={readyVersion(state)}
      busy={isBusy(state)}
      error={state.error || (state.status?.error ?? '')}
      onInstall={prompt.install}
      onDismiss={prompt.dismiss}
      onOpenSettings={() => workbench.dialogs.openSettings('updates')}
    />
  )
}
