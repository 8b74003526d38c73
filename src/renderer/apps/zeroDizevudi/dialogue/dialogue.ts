/**
 * The dialogue box has one line at a time. A conversation is an async function that says and asks line after line. When
 * another begins, its next step throws `DialogueCancelled`, which ends it.
 */
import { createStore } from 'zustand/vanilla'
import type { CampaignRequest } from '../model/campaigns'

export interface DialogueChoice {
  label: string
  sub?: string
}

export interface DialogueLine {
  speaker: string
  text: string
  mode: 'next' | 'choice' | 'text' | 'busy'
  /** Marks a warning. */
  wet?: boolean
  choices?: DialogueChoice[]
  placeholder?: string
  /** The label of a button that answers with an empty text. */
  skip?: string
}

export class DialogueCancelled extends Error {}

export type Dialogue = ReturnType<typeof createDialogue>
export type DialogueSession = ReturnType<Dialogue['session']>

export function createDialogue(send: CampaignRequest) {
  /** `turn` counts the lines, to distinguish repeated texts. */
  const state = createStore<{ line?: DialogueLine; turn: number }>(() => ({ turn: 0 }))
  const show = (line?: DialogueLine) => state.setState(({ turn }) => ({ line, turn: turn + 1 }))
  let current: object | undefined
  let waiting: { resolve: (value: string | number) => void; reject: (error: Error) => void } | undefined

  function cancel(): void {
    waiting?.reject(new DialogueCancelled())
    current = waiting = undefined
    show()
  }

  function session() {
    cancel()
    const own = {}
    current = own

    function goOn(): void {
      if (current !== own) throw new DialogueCancelled()
    }

    async function answerTo(line: DialogueLine) {
      goOn()
      show(line)
      return new Promise<string | number>((resolve, reject) => {
        waiting = { resolve, reject }
      })
    }

    const request: CampaignRequest = async (op, fields) => {
      goOn()
      const answer = await send(op, fields)
      goOn()
      return answer
    }

    return {
      request,

      async say(speaker: string, text: string, wet = false): Promise<void> {
        await answerTo({ speaker, text, wet, mode: 'next' })
      },

      /** Returns the index of the choice. */
      async ask(speaker: string, text: string, offered: (string | DialogueChoice)[]): Promise<number> {
        const choices = offered.map(choice => (typeof choice === 'string' ? { label: choice } : choice))
        return Number(await answerTo({ speaker, text, choices, mode: 'choice' }))
      },

      askText: async (speaker: string, text: string, placeholder: string, skip?: string): Promise<string> =>
        String(await answerTo({ speaker, text, placeholder, skip, mode: 'text' })).trim(),

      busy(speaker: string, text: string): void {
        goOn()
        show({ speaker, text, mode: 'busy' })
      },

      /** False if another conversation has begun. */
      end(): boolean {
        const isCurrent = current === own
        if (isCurrent) cancel()
        return isCurrent
      },
    }
  }

  return {
    state,
    session,
    cancel,

    answer(value: string | number): void {
      waiting?.resolve(value)
      waiting = undefined
    },
  }
}
