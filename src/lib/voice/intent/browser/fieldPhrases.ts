/** What the parsers of form fields share. */
import { cleanName, stripCourtesy, stripPlace, trimQuotes } from '../grammar/cleanUp'
import { fieldSafety, following, without } from '../grammar/refusals'

/** Both ways to name a field between two pieces of a phrasing: "the field called notes", "the notes field". */
export function named(before: string, after: string, noun = 'FIELD'): [string, string] {
  return [`${before} ${called(noun)} ${after}`, `${before} [the] <query> (${noun}) [ON-PAGE] ${after}`]
}

export function called(noun: string): string {
  return `[the] [browser|page|form] (${noun}) NAMING <query>`
}

/** No names, though they stand where one is expected: "the last field" is not "Last name". */
export const notAName = 'FIELD|browser|page|form|FOCUSED|next|previous|prev|last|all'

export const nameOfTextField = cleanName(`${notAName}|selected|selection|highlighted|VALUEWORD|TEXTFIELD`, [
  trimQuotes,
  stripPlace,
  stripCourtesy,
])

/** A sentence about the focused field must not become one about a field named "focused". */
export const namedFieldSafety = [...without(fieldSafety, 'tap', ...following), 'FOCUSED']
