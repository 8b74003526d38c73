/**
 * The notation in which parsers say what they accept. What a parser needs or refuses may stand anywhere in a sentence;
 * what it `says` opens the request. Words match whole and in any case.
 *
 *   a|b  (a|b)  [a|b]   choices; square brackets make them optional
 *   tabs?  log~in       the letter before ? and the space at ~ may be missing; a hyphen will do for that
 *   FIELD               an entry of `vocabulary.ts`
 *   {not a|b}           none of these follows
 *   <query>             the shortest text that lets the rest fit; <query:word> is one word
 *   ^  $  $.            the start; the very end; the end but for a run of ? . !
 */
import { vocabulary } from './vocabulary'

export function tokensOf(phrase: string): string[] {
  return phrase.match(/<[\w:]+>|\{not|\$\.|[\w'?~-]+|\S/g) ?? []
}

export function entryOf(name: string): string | RegExp {
  const entry = vocabulary[name]
  if (!entry) throw new Error(`The vocabulary has no ${name}.`)
  return entry
}

/** Phrases are constants, so what is made of one is made once, on first use. */
export function perPhrase<Made>(make: (phrase: string) => Made): (phrase: string) => Made {
  const made = new Map<string, Made>()
  return phrase => {
    if (!made.has(phrase)) made.set(phrase, make(phrase))
    return made.get(phrase)!
  }
}
