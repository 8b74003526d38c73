import { Square } from 'lucide-react'
import { useStore } from 'zustand'
import { voiceButtonLabel } from '../../chat/composer/composerButtonLabels'
import { staysOnDevice, useChatState } from '../../chat/model'
import { showsChat, usePlace, useWorkbench } from '../../frame'
import { IconButton } from '../../ui'
import { voiceOf } from '../conversation/controller'
import type { VoiceChat } from '../conversation/tasks'
import './voice.css'

/** A conversation belongs to the window's selected chat, so a chat beside that one has no button. */
export function ComposerVoiceButton({ projectId, threadId }: VoiceChat) {
  const voice = voiceOf(useWorkbench())
  const binding = useStore(voice.state)
  const isSelected = usePlace(place => place.projectId === projectId && place.threadId === threadId)
  // Voice runs in the cloud, also for answers that it reads out.
  const isPrivate = useChatState(state => staysOnDevice(state, threadId))
  const { available, active, connecting, error } = binding
  if (!isSelected || (isPrivate && !active)) return null
  const label = voiceButtonLabel({ ...binding, hasFailed: error })
  return (
    <IconButton
      className="voice-button tarquen-voice-control"
      label={label}
      // A disabled button gets no tooltip of ours, and its label says why it is disabled.
      title={available ? undefined : label}
      icon={active ? <Square /> : <SoundWave />}
      pressed={active}
      aria-busy={connecting}
      disabled={!available}
      data-active={active || undefined}
      data-voice-mode-button=""
      data-vc-part="root"
      onClick={voice.toggle}
    />
  )
}

/** Shown in the top bar when no chat is: the microphone must not be on unseen. */
export function VoiceMicrophoneSign() {
  const voice = voiceOf(useWorkbench())
  const binding = useStore(voice.state)
  const showsButton = usePlace(place => showsChat(place.mainView) && place.threadId !== '')
  if (!binding.active || showsButton) return null
  const label = voiceButtonLabel({ ...binding, hasFailed: binding.error })
  return (
    <IconButton
      className="voice-button"
      label={label}
      icon={<SoundWave />}
      pressed
      data-active
      onClick={voice.toggle}
    />
  )
}

const SoundWave = () => (
  <svg className="voice-wave" viewBox="0 0 16 16" aria-hidden="true">
    <path d="M2.75 6.5v3M6.25 2.5v11M9.75 4.5v7M13.25 6.5v3" />
  </svg>
)
