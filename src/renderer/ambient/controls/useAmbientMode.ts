import { useEffect, useState } from 'react'
import { isAmbientLive } from '../../../lib/ambient/card'
import { messageOf } from '../../../lib/base/errors'
import { useWorkbench } from '../../frame'
import { ambientStatusOf, useAmbientStatus } from '../ambientStatus'
import { ambientOf } from '../ambientWindow'
import { type AmbientPreset, readAmbientStartPrefs, storeAmbientPreset } from '../startPrefs'
import { type AmbientChange, changeAmbientMode } from './changeAmbientMode'

/** The session for one control. The control's last failure stays until it tries again or a new session listens. */
export function useAmbientMode(projectId = '') {
  const workbench = useWorkbench()
  const { bridge, chats, navigation, projects } = workbench
  const status = useAmbientStatus(known => known)
  const [{ busy, failure }, setOperation] = useState({ busy: false, failure: '' })
  const freshPrefs = () => readAmbientStartPrefs(projects.find(projectId)?.path)

  // Another control has started a session. The old failure would say that the microphone is off.
  const startedAt = status?.startedAt
  useEffect(() => {
    if (startedAt) setOperation(operation => ({ ...operation, failure: '' }))
  }, [startedAt])

  async function run(change: AmbientChange, otherwise: string): Promise<void> {
    setOperation({ busy: true, failure: '' })
    try {
      await changeAmbientMode(bridge, change, answer => ambientOf(workbench).take(answer, true))
      setOperation({ busy: false, failure: '' })
    } catch (error) {
      return setOperation({ busy: false, failure: messageOf(error, otherwise) })
    }
    // An empty chat exists only from its first message on, which is the session's card.
    const { place } = navigation.state.getState()
    const hasStarted = !change.stop && isAmbientLive(ambientStatusOf(workbench).getState().status)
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
