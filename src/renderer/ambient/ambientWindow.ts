/** Passes every status of the service to its followers in a window: the controls, the chat and the microphone. */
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
    // A refusal tells nothing about the session.
    if (!status?.ok) return
    if (isAmbientLive(status) && !hasListened()) noteListening()
    ambientStatusOf(workbench).setState({ status })
    monitor.update(status)
    session.syncAmbientCard(status, isStartedHere)
    session.updateEarlierCards(status)
  }

  /** If this fails, the service's next change brings the status. */
  const refresh = () =>
    void bridge.nightModeStatus().then(
      status => take(status),
      () => {},
    )

  // A newly shown chat may hold outdated cards, or be the first that can take the live one.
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
