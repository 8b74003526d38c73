/** Hands every status of the service to those in a window who follow it: the controls, the chat and the microphone. */
import { isAmbientLive } from '../../lib/ambient/card'
import type { NightModeStatus } from '../../types'
import { perWindow } from '../frame'
import { createAmbientSession } from './ambientSession'
import { ambientStatusOf, hasListened, noteListening } from './ambientStatus'
import meterUrl from './bargeIn/ambientVoiceWorklet?worker&url'
import { createBackgroundMicMonitor } from './bargeIn/micMonitor'

export const ambientOf = perWindow(workbench => {
  const { bridge, chats, navigation, projects } = workbench
  const openChat = () => {
    const { projectId, threadId } = navigation.state.getState().place
    return { projectId, threadId, projectPath: projects.find(projectId)?.path }
  }
  const session = createAmbientSession({ bridge, chats, openChat })
  const { mediaDevices } = navigator
  const monitor = createBackgroundMicMonitor({ bridge, mediaDevices, AudioContext, meterUrl })
  addEventListener('pagehide', monitor.stop)

  function take(status: NightModeStatus, isStartedHere = false): void {
    // A refusal says nothing of the session.
    if (!status?.ok) return
    if (isAmbientLive(status) && !hasListened()) noteListening()
    ambientStatusOf(workbench).setState({ status })
    monitor.update(status)
    session.syncAmbientCard(status, isStartedHere)
    session.updateEarlierCards(status)
  }

  /** Where that fails, the next change of the service tells. */
  const refresh = () =>
    void bridge.nightModeStatus().then(
      status => take(status),
      () => {},
    )

  // A chat that comes into view may hold cards that are behind, or be the first to which the live one can go.
  let shownThreadId = ''
  function followOpenChat(): void {
    const { threadId } = openChat()
    const loadedId = chats.state.getState().messagesByThread[threadId] ? threadId : ''
    if (loadedId === shownThreadId) return
    shownThreadId = loadedId
    if (loadedId) refresh()
  }
  navigation.state.subscribe(followOpenChat)
  chats.state.subscribe(followOpenChat)

  return { take, refresh, contextFor: session.contextFor }
})
