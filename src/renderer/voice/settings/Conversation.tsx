import { useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { VOICE_MODELS } from '../../../lib/voice/session/models'
import type { VoiceSettings } from '../../../types'
import { Group, Row, Select, Switch } from '../../settings'
import { isVoiceVisible, setVoiceVisible } from '../visibility'
import { changeVoiceSettings, readVoiceSettings, voicesOf } from './voiceSettings'

const SPEEDS = [0.75, 0.9, 1, 1.1, 1.25, 1.5]

export function Conversation() {
  const isVisible = useStore(isVoiceVisible)
  const [{ model, voice, speed }, setSettings] = useState<VoiceSettings>(readVoiceSettings)
  const change = (fields: Partial<VoiceSettings>) => setSettings(changeVoiceSettings(fields))
  const models = VOICE_MODELS.map(value => ({ value, label: value }))
  const voices = voicesOf(model).map(value => ({ value, label: capitalizeLabel(value) }))
  const speeds = SPEEDS.map(value => ({ value: String(value), label: `${value}×` }))
  return (
    <Group title="Conversation">
      <Row
        title="Voice button in the composer"
        controls={
          <Switch label="Voice button" isOn={isVisible} disabled={false} onChange={setVoiceVisible} />
        }
      />
      <Row
        title="Model"
        detail="Another model or voice begins with the next conversation."
        controls={
          <Select label="Model" options={models} value={model} onChange={model => change({ model })} />
        }
      />
      <Row
        title="Speaker"
        controls={
          <Select label="Speaker" options={voices} value={voice} onChange={voice => change({ voice })} />
        }
      />
      <Row
        title="Speed"
        controls={
          <Select
            label="Speed"
            options={speeds}
            value={String(speed)}
            onChange={to => change({ speed: Number(to) })}
          />
        }
      />
    </Group>
  )
}
