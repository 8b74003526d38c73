import { VisuallyHidden } from 'radix-ui'
import { useState } from 'react'
import type { ServerTurnOption } from '../../../../types'
import { Button, Dialog } from '../../../ui'
import type { Reply } from '../../tools'

interface DialogueOptionsProps {
  prompt?: string
  options: readonly ServerTurnOption[]
  onOption: (option: Reply) => void
}

/** Answers that are one press away. */
export function DialogueOptions({ prompt, options, onOption }: DialogueOptionsProps) {
  const [asked, setAsked] = useState<ServerTurnOption>()
  return (
    <fieldset className="chat-dialogue-options">
      {prompt ? (
        <legend>{prompt}</legend>
      ) : (
        <VisuallyHidden.Root asChild>
          <legend>Suggested replies</legend>
        </VisuallyHidden.Root>
      )}
      {options.map(option => (
        <Button key={option.id} onClick={() => (option.confirm ? setAsked(option) : onOption(option))}>
          {option.label}
          {option.lane && <small> {option.lane}</small>}
        </Button>
      ))}
      {asked && (
        <Dialog
          open
          isQuestion
          size="small"
          title={asked.label}
          description={asked.confirm}
          onOpenChange={() => setAsked(undefined)}
          actions={
            <>
              <Button onClick={() => setAsked(undefined)}>Not now</Button>
              <Button
                look="primary"
                onClick={() => {
                  setAsked(undefined)
                  onOption(asked)
                }}
              >
                Start
              </Button>
            </>
          }
        />
      )}
    </fieldset>
  )
}
