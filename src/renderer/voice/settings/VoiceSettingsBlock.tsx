import { useEffect, useState } from 'react'
import { LIVE_MIC_PROMPTS, signoffCommand, TESTER_KEY } from '../../../lib/voice/liveMicCheck'
import type { NuvroReadiness, Result } from '../../../types'
import { useWorkbench } from '../../frame'
import {
  Badge,
  Command,
  Group,
  Note,
  Row,
  statusViewReducer,
  thrownText,
  useCopy,
  useRequestView,
} from '../../settings'
import { Button, TextField } from '../../ui'
import { windowStorage } from '../../windowStorage'
import { BackgroundListening } from './BackgroundListening'
import { Conversation } from './Conversation'
import './voiceSettings.css'

const USAGE_FAILED = 'Could not read what voice has cost.'

export const VoiceSettingsBlock = () => (
  <>
    <Conversation />
    <BackgroundListening />
    <Usage />
    <LiveMicCheck />
  </>
)

function Usage() {
  const { bridge } = useWorkbench()
  const { run: readCredits, ...credits } = useRequestView<NuvroReadiness['credits'] | undefined>(
    statusViewReducer,
  )
  const { run: readUsage, ...usage } = useRequestView<Result<{ credits?: number }>>(statusViewReducer)
  useEffect(() => {
    void readCredits(
      async () => (await bridge.getNuvroReadiness()).credits,
      () => undefined,
    )
    void readUsage(bridge.getVoiceCreditUsage, error => ({
      ok: false,
      error: thrownText(error, USAGE_FAILED),
    }))
  }, [bridge, readCredits, readUsage])

  const figure = (isBusy: boolean, amount: number | false | undefined) =>
    typeof amount === 'number'
      ? `${amount.toLocaleString('en-US')} credits`
      : isBusy
        ? 'Checking…'
        : 'Unavailable'
  return (
    <Group title="Usage">
      <Row
        title="Account credits"
        controls={figure(credits.isBusy, credits.value?.known && credits.value.balance)}
      />
      <Row title="Voice spent" controls={figure(usage.isBusy, usage.value?.ok && usage.value.credits)} />
      <Note>{usage.value?.ok === false && (usage.value.error || USAGE_FAILED)}</Note>
    </Group>
  )
}

function LiveMicCheck() {
  const [tester, setTester] = useState(() => windowStorage.read(TESTER_KEY) ?? '')
  const { copiedKey, copy } = useCopy()
  const command = signoffCommand(tester)
  const button = (label: string, text: string) => (
    <>
      {copiedKey === label && (
        <Badge tone="success" role="status">
          Copied
        </Badge>
      )}
      <Button onClick={() => copy(label, text)}>{label}</Button>
    </>
  )
  return (
    <Group title="Live mic check">
      <Row title="Go through these out loud" controls={button('Copy prompts', LIVE_MIC_PROMPTS.join('\n'))}>
        <ol className="voice-prompts">
          {LIVE_MIC_PROMPTS.map(prompt => (
            <li key={prompt}>{prompt}</li>
          ))}
        </ol>
      </Row>
      <Row
        title="Then sign it off"
        detail="In a terminal, in Nuvro's own folder. It notes your name and the version in the voice log."
        controls={button('Copy signoff', command)}
      >
        <TextField
          label="Tester"
          hidesLabel
          placeholder="Your name"
          value={tester}
          onChange={({ target }) => {
            setTester(target.value)
            windowStorage.write(TESTER_KEY, target.value)
          }}
        />
        <Command>{command}</Command>
      </Row>
    </Group>
  )
}
