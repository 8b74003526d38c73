/**
 * The edge at which a request is answered. Inside, things throw; a page gets `{ ok: false, error }` and a sentence.
 *
 *     bridge.handle('resize', payload =>
 *       answerOrRefuse(() => resize(checkPayload(Size, payload, 'That size is not possible.'))),
 *     )
 */
import type { ZodMiniType } from 'zod/mini'
import { messageOf } from './errors'

export type Refusal = { ok: false; error: string }

/** The code is for callers that act on this refusal differently: a sentence may be reworded at any time. */
export function refuse(error: string): Refusal
export function refuse(error: string, code: string | undefined): Refusal & { code?: string }
export function refuse(error: string, code?: string): Refusal {
  return { ok: false, error, ...(code && { code }) }
}

/** What the work answers, or a refusal in the words of what it threw. `otherwise` is for a failure without words. */
export async function answerOrRefuse<const Answer>(
  work: () => Answer | Promise<Answer>,
  otherwise = 'That did not work. Try again.',
): Promise<Answer | Refusal> {
  try {
    return await work()
  } catch (error) {
    return refuse(messageOf(error, otherwise))
  }
}

/** A payload's type is only what the page claims. Answers the fields that the schema names, or throws the sentence. */
export function checkPayload<Checked>(
  schema: ZodMiniType<Checked>,
  payload: unknown,
  sentence: string,
): Checked {
  const checked = schema.safeParse(payload)
  if (!checked.success) throw new Error(sentence, { cause: checked.error })
  return checked.data
}
