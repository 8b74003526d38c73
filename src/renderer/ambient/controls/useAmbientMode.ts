import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isAmbientLive } from '../../../lib/ambient/card'
import { messageOf } from '../../../lib/base/errors'
import { usePlace, useWorkbench } from '../../frame'
import { ambientStatusOf } from '../ambientStatus'
import { ambientOf } from '../ambientWindow'
import { type AmbientPreset, readAmbientStartPrefs, storeAmbientPreset } from '../startPrefs'
import { type AmbientChange, changeAmbientMode } from './changeAmbientMode'

/**
 * The session for one control. The last failure stays until the person tries again or leaves the chat, or a new session
 * listens.
 */
export function useAmbientMode(projectId = '') {
  const workbench = useWorkbench()
  const { bridge, chats, navigation, projects } = workbench
  const known = ambientStatusOf(workbench)
  const { status, failure } = useStore(known)
  const threadId = usePlace(place => place.threadId)
  const [busy, setBusy] = useState(false)
  const freshPrefs = () => readAmbientStartPrefs(projects.find(projectId)?.path)

  // biome-ignore lint/correctness/useExhaustiveDependencies: over a new session, an old failure would say that the microphone is off
  useEffect(() => () => known.setState({ failure: '' }), [status?.startedAt, threadId])

  async function run(change: AmbientChange, otherwise: string): Promise<void> {
    setBusy(true)
    known.setState({ failure: '' })
    try {
      await changeAmbientMode(bridge, change, answer => ambientOf(workbench).take(answer, true))
    } catch (error) {
      return known.setState({ failure: messageOf(error, otherwise) })
    } finally {
      setBusy(false)
    }
    // An empty chat exists only from its first message on, which is the session's card.
    const { place } = navigation.state.getState()
    const hasStarted = !change.stop && isAmbientLive(known.getState().status)
    if (hasStarted && place.mainView === 'chat' && !place.threadId) chats.newThread(place.projectId)
  }

  return {
    status,
    busy,
    error: failure || status?.error || '',

    toggle(): void {
      const overtakes = status?.state === 'starting'
      // Pressing "Stop" again while it stops must not switch the microphone on.
      if ((busy && !overtakes) || status?.state === 'stopping') return
      const stop = isAmbientLive(status)
      void run(
        { stop, start: !stop, overtakes, prefs: freshPrefs() },
        'Could not change ambient mode. Try again.',
      )
    },

    pickPreset(preset: AmbientPreset): void {
      if (busy) return
      storeAmbientPreset(preset)
      if (status?.state !== 'listening' || status.preset === preset) return
      // Changing the preset keeps a private session private.
      const prefs = { ...freshPrefs(), ...(status.privateMode && { privateMode: true }) }
      void run({ stop: true, start: true, prefs }, 'Could not change the preset. Try again.')
    },
  }
}
