import { useState } from 'react'
import { messageOf } from '../../../../lib/base/errors'
import { capitalizeLabel } from '../../../../lib/base/text/capitalizeLabel'
import { useKeptText } from '../../../keptTexts'
import { Button } from '../../../ui'
import { NO_MESSAGE } from '../askStudio'
import { MessageLine } from '../MessageLine'
import { InspirationEditor } from './InspirationEditor'
import { type InspirationProfile, storedProfile } from './inspiration'
import { decisionText, operatorInstruction, type Taste } from './operatorTexts'
import { Slider } from './Slider'

const NOTES = ['rest', 'C1', 'D1', 'E♭1', 'F1', 'G1', 'A♭1', 'B♭1', 'C2']
const FIRST_PHRASE = ['C1', 'rest', 'C1', 'E♭1', 'rest', 'G1', 'B♭1', 'rest']
const DECISIONS = ['Keep B', 'Go back to A', 'Go halfway between A and B']

/** `onSend` settles when the operator has answered. */
export function OperatorPanel({ onSend }: { onSend: (text: string) => Promise<unknown> }) {
  const [steps, setSteps] = useState(FIRST_PHRASE)
  const [active, setActive] = useState(0)
  const [taste, setTaste] = useState<Taste>({ dirt: 35, punch: 60, swing: 20 })
  const [inspiration, setInspiration] = useKeptText('studio-inspiration:v1')
  const profile = storedProfile(inspiration)
  const [instruction, setInstruction] = useKeptText('studio-instruction')
  /** The checkpoint name of the last instruction, to which a decision refers. */
  const [take, setTake] = useState<string>()
  const [notice, setNotice] = useState(NO_MESSAGE)

  const changeProfile = (changed: InspirationProfile) => setInspiration(JSON.stringify(changed))

  function send(text: string, label: string, onRefused?: () => void): void {
    setNotice({ message: `${label} sent`, isError: false })
    onSend(text).catch(error => {
      setNotice({ message: messageOf(error, 'That was not sent. Try again.'), isError: true })
      onRefused?.()
    })
  }

  function instruct(): void {
    const checkpoint = `bass-${new Date().toTimeString().slice(0, 8).replaceAll(':', '')}`
    setTake(checkpoint)
    send(operatorInstruction({ steps, taste, profile, instruction, checkpoint }), 'Instruction', () =>
      setTake(take),
    )
  }

  return (
    <section className="apps-studio-card" aria-label="Operator">
      <header>
        <h3>Your operator</h3>
        <small>You write the phrase. An agent makes one reversible change, and you decide.</small>
      </header>
      <div className="apps-studio-steps">
        {steps.map((note, at) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place in the phrase
            key={at}
            type="button"
            aria-label={`Step ${at + 1}: ${note}`}
            aria-pressed={at === active}
            onClick={() => setActive(at)}
          >
            {note !== 'rest' && <i style={{ bottom: `${22 + NOTES.indexOf(note) * 8}%` }} />}
            {note === 'rest' ? '·' : note}
          </button>
        ))}
      </div>
      <div className="apps-studio-row">
        <small>Step {active + 1}</small>
        {NOTES.map(note => (
          <Button
            key={note}
            look="quiet"
            size="small"
            aria-pressed={steps[active] === note}
            onClick={() => setSteps(steps.with(active, note))}
          >
            {capitalizeLabel(note)}
          </Button>
        ))}
      </div>
      <div className="apps-studio-taste">
        {Object.entries(taste).map(([name, value]) => (
          <div key={name}>
            {capitalizeLabel(name)}
            <Slider
              label={capitalizeLabel(name)}
              value={value}
              onChange={value => setTaste({ ...taste, [name]: value })}
            />
          </div>
        ))}
      </div>
      <InspirationEditor profile={profile} onChange={changeProfile} />
      <textarea
        aria-label="Instruction"
        rows={2}
        placeholder="One change, such as: tuck the bass under the kick"
        value={instruction}
        onChange={event => setInstruction(event.target.value)}
      />
      <div className="apps-studio-row">
        <small data-gap="">The operator answers in the chat, with checkpoints A and B to compare.</small>
        <Button onClick={instruct}>Send to the operator</Button>
      </div>
      {take && (
        <div className="apps-studio-row apps-studio-take">
          <span data-gap="">Take {take}</span>
          {DECISIONS.map(decision => (
            <Button key={decision} onClick={() => send(decisionText(decision, take, profile), decision)}>
              {decision}
            </Button>
          ))}
        </div>
      )}
      <MessageLine {...notice} />
    </section>
  )
}
