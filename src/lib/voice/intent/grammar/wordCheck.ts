/**
 * Tells from the words of a sentence alone, in any order, that a phrase can't be in it. Hundreds of phrases are tried
 * on each sentence, and compiling all their expressions would freeze the page at the first one.
 */
import { entryOf, perPhrase, tokensOf } from './notation'

type WordCheck = (words: Set<string>) => boolean

export function mayMention(sentence: string, phrase: string): boolean {
  return wordCheckOf(phrase)(wordsOf(sentence))
}

const wordCheckOf = perPhrase(phrase => readChoices(tokensOf(phrase)))

let latest = { sentence: '', words: new Set<string>() }

function wordsOf(sentence: string): Set<string> {
  if (sentence !== latest.sentence)
    latest = { sentence, words: new Set(sentence.toLowerCase().match(/\w+/g)) }
  return latest.words
}

/** Takes tokens off the list up to the bracket that closes the choices. */
function readChoices(tokens: string[]): WordCheck {
  let needed: WordCheck[] = []
  const choices = [needed]
  for (let token = tokens.shift(); token && !')]}'.includes(token); token = tokens.shift()) {
    if (token === '|') {
      needed = []
      choices.push(needed)
    } else if (token === '(') needed.push(readChoices(tokens))
    else if (token === '[' || token === '{not') readChoices(tokens)
    else if (/^\w/.test(token)) needed.push(checkOfToken(token))
  }
  return words => choices.some(choice => choice.every(check => check(words)))
}

function checkOfToken(token: string): WordCheck {
  if (/^[A-Z]/.test(token)) {
    const entry = entryOf(token)
    return typeof entry === 'string' ? wordCheckOf(entry) : () => true
  }
  // The optional part may be missing. Of "what's" and "log in" the first part is enough.
  const full = token.replace('?', '').replace(/\W.*/, '')
  const short = token.replace(/.\?|~/, '').replace(/\W.*/, '')
  return words => words.has(full) || words.has(short)
}
