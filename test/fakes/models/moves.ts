/** The steps of a model in a turn, for any service. */

/** A piece of an answer. After a call the model waits for the result. */
export type Content =
  | { thinks: string }
  | { says: string }
  /** Some tools take a text as it is. */
  | { calls: string; with: object | string }

export type Refusal = 'overloaded' | 'wrong key'

export type Move =
  | Content
  /** Replaces the answer, however often it is asked. */
  | { refuses: Refusal }
  /** The test's part before the answer goes on. */
  | { meanwhile: () => Promise<unknown> }
  /** Says nothing more, and keeps the connection until the engine gives up. */
  | 'goes silent'
  /** The connection breaks. */
  | 'breaks off'

/** The answers of a turn: the first to the person's message, each other one to the result of a call. */
export function answersOf(turn: readonly Move[]): Move[][] {
  const answers: Move[][] = [[]]
  for (const move of turn) {
    answers.at(-1)!.push(move)
    if (typeof move === 'object' && 'calls' in move) answers.push([])
  }
  return answers
}
