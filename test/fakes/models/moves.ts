/** What a model does in a turn, one thing after the other, whoever asks it. */

/** What becomes part of an answer. After a call the model waits for the result. */
export type Content = { thinks: string } | { says: string } | { calls: string; with: object | string }

export type Refusal = 'overloaded' | 'wrong key'

export type Move =
  | Content
  /** Instead of an answer, however often it is asked. */
  | { refuses: Refusal }
  /** Says nothing more, and keeps the connection until the engine gives up. */
  | 'goes silent'
  /** The connection breaks. */
  | 'breaks off'

/** The moves of the answer that follows this number of results. */
export function movesAfter(results: number, turn: readonly Move[]): readonly Move[] {
  const ends = turn.flatMap((move, index) => (typeof move === 'object' && 'calls' in move ? index + 1 : []))
  return turn.slice(results === 0 ? 0 : (ends[results - 1] ?? turn.length), ends[results])
}
