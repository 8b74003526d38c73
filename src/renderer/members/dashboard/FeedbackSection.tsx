import type { FormEvent } from 'react'
import { useWorkbench } from '../../frame'
import { keptTexts, useKeptText } from '../../keptTexts'
import { Button, TextField } from '../../ui'
import { typedSince } from '../../ui/typedSince'
import type { TeammateProps } from './TeammateDashboard'
import { orThrow, useOutcome } from './useOutcome'

/** A note that the teammate reads before its next run, without a chat. */
export function FeedbackSection({ projectPath, member: { slug, name } }: TeammateProps) {
  const { bridge } = useWorkbench()
  const keptAs = `teammate-feedback:${projectPath}/${slug}`
  const [text, setText] = useKeptText(keptAs)
  const { isBusy, attempt, outcome } = useOutcome()
  function send(event: FormEvent): void {
    event.preventDefault()
    if (isBusy) return
    void attempt('Could not save the note. Try again.', async () => {
      const { goalSet, resumed } = await orThrow(bridge.writeMemberFeedbackInbox({ projectPath, slug, text }))
      setText(typedSince(text, keptTexts.read(keptAs)))
      if (goalSet) return `New goal: ${goalSet}`
      return resumed ? `${name} is picking it up now.` : `${name} reads it before the next run.`
    })
  }
  return (
    <section>
      <h3>Feedback</h3>
      <form className="members-dashboard-note" onSubmit={send}>
        <TextField
          hidesLabel
          label={`Feedback for ${name}`}
          placeholder="A note for the next run"
          maxLength={360}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button type="submit" disabled={!text.trim()} busy={isBusy}>
          Add
        </Button>
      </form>
      {outcome}
    </section>
  )
}
