import { useEffect } from 'react'
import { useStore } from 'zustand'
import { UpdateReadyPrompt } from './UpdateReadyPrompt'
import { isBusy, isOffered, type UpdatePrompt as Prompt, readyVersion } from './updateOffer'

/** The offer of a new version, when there is one. Lies over the views. */
export function UpdatePrompt({ prompt, onOpenSettings }: { prompt: Prompt; onOpenSettings: () => void }) {
  const state = useStore(prompt.store)
  useEffect(() => prompt.follow(), [prompt])
  if (!isOffered(state)) return null
  return (
    <UpdateReadyPrompt
      version={readyVersion(state)}
      busy={isBusy(state)}
      error={state.error}
      onInstall={prompt.install}
      onDismiss={prompt.dismiss}
      onOpenSettings={onOpenSettings}
    />
  )
}
