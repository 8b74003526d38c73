/** Where the person switches listening on and off, and sees that the microphone is on. */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { ambientMicProblem } from '../../../lib/ambient/card'
import type { NightModeStatus } from '../../../types'
import {
  BACKGROUND_LISTENING_OPTIONS,
  backgroundListeningButtonLabel,
} from '../../chat/composer/composerButtonLabels'
import { useWorkbench } from '../../frame'
import { Button, IconButton, Menu, MenuChoice, MenuChoices, MenuHeading, MenuItem, MenuLine } from '../../ui'
import { useAmbientInChat } from '../ambientInChat'
import { type AmbientPreset, readAmbientPreset } from '../startPrefs'
import './controls.css'
import { useAmbientMode } from './useAmbientMode'

const PRESETS = [
  {
    id: 'ambient',
    label: 'Ambient',
    note: 'Listens, answers requests, captures ideas, and queues work for your team',
  },
  { id: 'night', label: 'Night', note: 'Capture only. Never speaks, goes quiet after silence' },
]

export function AmbientListeningButton({ projectId }: { projectId: string }) {
  const { status, busy, error, toggle, pickPreset } = useAmbientMode(projectId)
  const [chosen, setChosen] = useState(readAmbientPreset)
  const { dialogs } = useWorkbench()
  const listening = status?.state === 'listening'
  const changing = busy || status?.state === 'starting' || status?.state === 'stopping'
  const preset = (listening && status.preset) || chosen
  if (!useAmbientInChat() && !listening && !changing) return null

  function pick(picked: AmbientPreset) {
    setChosen(picked)
    pickPreset(picked)
  }

  return (
    <div className="ambient-control">
      <IconButton
        className="ambient-button"
        label={backgroundListeningButtonLabel({ listening, changing, preset })}
        icon={<AmbientGlyph hasStopMark={listening} />}
        pressed={listening}
        aria-busy={changing}
        disabled={changing}
        onClick={toggle}
      />
      <Menu
        side="top"
        trigger={
          <IconButton
            className="ambient-options"
            label={BACKGROUND_LISTENING_OPTIONS}
            icon={<ChevronDown />}
          />
        }
      >
        <MenuHeading>Background listening style</MenuHeading>
        <MenuChoices value={preset} onChange={pick}>
          {PRESETS.map(({ id, label, note }) => (
            <MenuChoice key={id} value={id} detail={note} disabled={busy}>
              {label}
            </MenuChoice>
          ))}
        </MenuChoices>
        <MenuLine />
        <MenuItem onSelect={() => dialogs.openSettings('voice')}>Microphone, wake words and more</MenuItem>
      </Menu>
      {error && <p role="alert">{error}</p>}
    </div>
  )
}

export function AmbientPresenceStrip({ projectId }: { projectId: string }) {
  const { status, error, toggle } = useAmbientMode(projectId)
  if (!status || (status.state === 'idle' && !error)) return null
  const { state, preset, interruption, ambient } = status
  // The last report on interrupting stays, even if the new session speaks no answers.
  const canSpeak = state === 'listening' && preset !== 'night'
  const words = [
    stateWord(status),
    canSpeak && interruption?.ready && 'speak to interrupt',
    ambientMicProblem(ambient?.mic),
    error,
    interruption?.error,
  ]
  return (
    <div className="ambient-strip" data-state={state}>
      <AmbientGlyph />
      <p role="status">{words.filter(Boolean).join(' · ')}</p>
      <Button size="small" busy={state === 'stopping'} onClick={toggle}>
        {state === 'idle' ? 'Retry' : 'Stop'}
      </Button>
    </div>
  )
}

/** In the top bar, which is always visible: many views have no strip, and a panel can cover it. */
export function AmbientMicrophoneSign() {
  const { status, toggle } = useAmbientMode()
  if (!status || status.state === 'idle') return null
  const listening = status.state === 'listening'
  return (
    <IconButton
      className="ambient-button"
      label={backgroundListeningButtonLabel({ listening, changing: !listening })}
      icon={<AmbientGlyph hasStopMark />}
      pressed
      onClick={toggle}
    />
  )
}

function stateWord({ state, quiet, speaking }: NightModeStatus): string {
  if (state !== 'listening') return { starting: 'Starting…', stopping: 'Stopping…', idle: 'Stopped' }[state]
  return quiet ? 'Quiet' : speaking ? 'Speaking' : 'Listening'
}

const AmbientGlyph = ({ hasStopMark = false }) => (
  <svg className="ambient-glyph" viewBox="0 0 16 16" aria-hidden="true">
    {hasStopMark ? (
      <rect x="5.75" y="5.75" width="4.5" height="4.5" rx="1" />
    ) : (
      <circle cx="8" cy="8" r="1.6" />
    )}
    <path d="M4.75 4.9a4.5 4.5 0 0 0 0 6.2M11.25 4.9a4.5 4.5 0 0 1 0 6.2" />
    <path d="M2.9 3.1a7.1 7.1 0 0 0 0 9.8M13.1 3.1a7.1 7.1 0 0 1 0 9.8" opacity="0.45" />
  </svg>
)
