import { useEffect, useState } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { NightModeMic, VoiceSettings } from '../../../types'
import { useEnginesState } from '../../engines'
import { reasoningEffortLabel } from '../../engines/engineSettings'
import { useWorkbench } from '../../frame'
import { Group, Row, Select, Switch } from '../../settings'
import { Disclosure, TextField } from '../../ui'
import { changeVoiceSettings, readVoiceSettings } from './voiceSettings'

type Choices = readonly (readonly [value: string, label: string])[]

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max']
const CLOUD_MODELS: Choices = [
  ['nuvro:pro', 'Pro'],
  ['nuvro:max', 'Max'],
]

/** What a listening session starts with. Its style is chosen beside the button in the composer. */
export function BackgroundListening() {
  const { bridge } = useWorkbench()
  const [settings, setSettings] = useState(readVoiceSettings)
  const [mics, setMics] = useState<readonly NightModeMic[]>([])
  const change = (fields: Partial<VoiceSettings>) => setSettings(changeVoiceSettings(fields))
  const { nightMic, ambientPrivateMode: isPrivate } = settings

  useEffect(() => {
    // If the list can't be read, the chosen microphone stays.
    bridge.nightModeListMics().then(
      ({ mics = [] }) => setMics(mics),
      () => {},
    )
  }, [bridge])

  const known: Choices = mics.map(({ index, name }) => [index, name])
  const chosen = nightMic === 'default' ? 'System default' : `Microphone ${nightMic}`
  return (
    <Group title="Background listening">
      <ChoiceRow
        title="Microphone"
        detail="What you change here begins with the next session."
        choices={known.some(([index]) => index === nightMic) ? known : [...known, [nightMic, chosen]]}
        value={nightMic}
        onChange={nightMic => change({ nightMic })}
      />
      <Row title="Wake words" detail="Nuvro answers when it hears one. Separate them with commas.">
        <TextField
          label="Wake words"
          hidesLabel
          placeholder="maple"
          maxLength={300}
          defaultValue={settings.nightWakeWords}
          onChange={({ target }) => change({ nightWakeWords: target.value })}
        />
      </Row>
      <Row
        title="Keep it private"
        detail="Olni answers and keeps your ideas, all on this Mac. No work goes to your team."
        controls={
          <Switch
            label="Keep it private"
            isOn={isPrivate}
            disabled={false}
            onChange={ambientPrivateMode => change({ ambientPrivateMode })}
          />
        }
      />
      {!isPrivate && (
        <Disclosure heading="Answers and work">
          <Thinking settings={settings} change={change} />
        </Disclosure>
      )}
      <Disclosure heading="Night">
        <ChoiceRow
          title="Quiet after"
          detail="Once nobody has spoken for so long, the night's music is paused."
          choices={amounts(
            [1, 5, 15, 30, 60, 180],
            settings.ambientQuietMinutes,
            minutes => `${minutes} min`,
          )}
          value={String(settings.ambientQuietMinutes)}
          onChange={minutes => change({ ambientQuietMinutes: Number(minutes) })}
        />
        {!isPrivate && (
          <Row title="Music to fall asleep to" detail="Searched for on YouTube when the night begins.">
            <TextField
              label="Music to fall asleep to"
              hidesLabel
              placeholder="None"
              maxLength={200}
              defaultValue={settings.ambientSleepPlaylist}
              onChange={({ target }) => change({ ambientSleepPlaylist: target.value })}
            />
          </Row>
        )}
      </Disclosure>
    </Group>
  )
}

interface ThinkingProps {
  settings: Required<VoiceSettings>
  change: (fields: Partial<VoiceSettings>) => void
}

function Thinking({ settings, change }: ThinkingProps) {
  const offered = useEnginesState(({ models }) => models)
  const { nightDeepEngine: engine, nightDeepModels, ambientMaxDelegatedJobs: jobs } = settings
  const models: Choices | undefined =
    engine === 'claude' || engine === 'codex'
      ? offered[engine].map(({ id, label }) => [id, label])
      : engine === 'nuvro'
        ? CLOUD_MODELS
        : undefined
  const model = nightDeepModels[engine as keyof typeof nightDeepModels] ?? ''
  return (
    <>
      <ChoiceRow
        title="Answers aloud"
        choices={[
          ['auto', 'Automatic'],
          ['claude', 'Claude on this Mac'],
          ['nuvro', 'Nuvro'],
        ]}
        value={settings.ambientFastEngine}
        onChange={ambientFastEngine => change({ ambientFastEngine })}
      />
      <ChoiceRow
        title="Thinks along"
        detail="Ranks ideas, and answers what takes longer."
        choices={[
          ['auto', 'Automatic'],
          ['claude', 'Claude on this Mac'],
          ['codex', 'Codex on this Mac'],
          ['nuvro', 'Nuvro'],
          ['off', 'Nobody'],
        ]}
        value={engine}
        onChange={nightDeepEngine => change({ nightDeepEngine })}
      />
      {models && (
        <ChoiceRow
          title="Model"
          choices={[['', 'Standard'], ...models]}
          value={model}
          onChange={id => change({ nightDeepModels: { ...nightDeepModels, [engine]: id } })}
        />
      )}
      {engine !== 'off' && (
        <>
          <ChoiceRow
            title="Thinking effort"
            choices={EFFORTS.map(effort => [effort, reasoningEffortLabel(effort)])}
            value={settings.nightDeepEffort}
            onChange={nightDeepEffort => change({ nightDeepEffort })}
          />
          <ChoiceRow
            title="Thinks every"
            choices={amounts([15, 30, 60, 120, 300, 600], settings.nightDeepCadenceSec, seconds =>
              seconds < 60 ? `${seconds} s` : `${seconds / 60} min`,
            )}
            value={String(settings.nightDeepCadenceSec)}
            onChange={seconds => change({ nightDeepCadenceSec: Number(seconds) })}
          />
        </>
      )}
      <ChoiceRow
        title="Work handed on in a session"
        detail="Beyond that, work stays an open task."
        choices={amounts([0, 1, 3, 5, 10, 20], jobs, amount => pluralize(amount, 'job'))}
        value={String(jobs)}
        onChange={jobs => change({ ambientMaxDelegatedJobs: Number(jobs) })}
      />
    </>
  )
}

interface ChoiceRowProps {
  title: string
  detail?: string
  choices: Choices
  value: string
  onChange: (value: string) => void
}

const ChoiceRow = ({ title, detail, choices, value, onChange }: ChoiceRowProps) => (
  <Row
    title={title}
    detail={detail}
    controls={
      <Select
        label={title}
        options={choices.map(([value, label]) => ({ value, label }))}
        value={value}
        onChange={onChange}
      />
    }
  />
)

/** Includes the current amount, even if it was never offered. */
const amounts = (offered: number[], current: number, words: (amount: number) => string): Choices =>
  [...new Set([...offered, current])]
    .sort((one, other) => one - other)
    .map(amount => [String(amount), words(amount)])
