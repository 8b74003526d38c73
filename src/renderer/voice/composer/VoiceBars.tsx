/** The bars above the composer: who is listening in this chat, and what has failed. */
import { CircleAlert, X } from 'lucide-react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { LavaOrbGraphic } from '../../orb/LavaOrbGraphic'
import { Button, IconButton } from '../../ui'
import { type VoiceModeBinding, voiceOf } from '../conversation/controller'
import type { Remedy, VoiceNotice } from '../conversation/notices'
import type { VoiceChat } from '../conversation/tasks'
import './voice.css'

export function VoiceBars({ projectId, threadId }: VoiceChat) {
  const { state, toggle, remedy, dismiss } = voiceOf(useWorkbench())
  const binding = useStore(state)
  return (
    <>
      {binding.notice && <Notice {...binding.notice} onRemedy={remedy} onDismiss={dismiss} />}
      {binding.conversationKey === `${projectId}:${threadId}` && (
        <VoiceChatPresence {...binding} onEnd={toggle} />
      )}
    </>
  )
}

function VoiceChatPresence({ connecting, activity, taskLabel, onEnd }: VoiceModeBinding & { onEnd(): void }) {
  const isWorking = activity === 'processing' || activity === 'executing'
  const status = connecting ? 'Connecting…' : isWorking ? 'Working…' : 'Listening'
  return (
    <section className="voice-presence" aria-label="Voice conversation">
      <span className="voice-orb">
        <LavaOrbGraphic />
      </span>
      <p>
        <strong>Nuvro</strong>
        <span role="status">{taskLabel ? `${status} · ${taskLabel}` : status}</span>
      </p>
      <Button size="small" onClick={onEnd}>
        End voice
      </Button>
    </section>
  )
}

interface NoticeProps extends VoiceNotice {
  onRemedy(action: Remedy['action']): void
  onDismiss(): void
}

const Notice = ({ title, detail, remedies, onRemedy, onDismiss }: NoticeProps) => (
  <div className="voice-notice">
    <CircleAlert />
    <p className="tarquen-voice-error" role="alert">
      <strong>{title}</strong> {detail}
    </p>
    {remedies.map(({ action, label }) => (
      <Button key={action} size="small" onClick={() => onRemedy(action)}>
        {label}
      </Button>
    ))}
    <IconButton label="Dismiss" size="small" icon={<X />} onClick={onDismiss} />
  </div>
)
