/** How an action ends: it answers what it has done, or throws a refusal that the dispatcher turns into the answer. */
import type { Fields } from '../../base/json/fields'

export interface Done extends Fields {
  /** To be said aloud. */
  message: string
  observed?: Fields
}

/** A failure that the action foresaw. Anything else that is thrown reaches the gate. */
export class ActionRefusal extends Error {
  readonly facts: Fields

  constructor(sentence: string, facts: Fields) {
    super(sentence)
    this.facts = facts
  }
}

/** `facts` join the answer. */
export function fail(sentence: string, facts: Fields = {}): never {
  throw new ActionRefusal(sentence, facts)
}

/** A window only names a row. What every object inherits, such as "constructor", is none. */
export const rowOf = <Row>(
  table: Readonly<Record<string, Row>>,
  name: string,
  refusal: string,
  facts?: Fields,
): Row => (Object.hasOwn(table, name) ? table[name]! : fail(refusal, facts))
