/** What the team chat answers without an engine. */
import { collapseSpaces } from '../../base/text/plainText'

type Member = { slug: string; name?: string }

export function teamChatGreetingReply(
  hired: readonly Member[],
  selectedSlug: string | null | undefined,
  command: string,
): string {
  // Nuvro has a room in every project, also where the team's folder doesn't list it.
  const isUnlisted = selectedSlug === 'nuvro' && !hired.some(({ slug }) => slug === 'nuvro')
  const members = isUnlisted ? [{ slug: 'nuvro', name: 'Nuvro' }, ...hired] : hired
  const nameOf = (wanted?: string | null) => members.find(({ slug }) => slug === wanted)?.name
  const name = nameOf(selectedSlug) || nameOf('nuvro') || members[0]?.name || 'Nuvro'
  if (command === 'who') return `You're talking to ${name}.`
  if (['hello', 'hi', 'hey'].includes(command))
    return name === 'Nuvro' ? "Hi. I'm Nuvro." : `Hi. You're talking to ${name}.`
  if (members.length < 2) return `I'm ${members[0]?.name || 'Nuvro'}. That's the team here.`
  const names = new Intl.ListFormat('en-US').format(members.map(member => member.name || member.slug))
  return `You're talking to ${name}. The team here is ${names}.`
}

const FILLER = /^(?:(?:please|ok|okay|hey|just)\b[, ]*)+|(?:[, ]*\b(?:please|now|thanks)|[.!?])+$/gi
const NAME_WORD = /^\p{L}[\p{L}\d'’._-]*$/u
const STOP_WORD = /^(?:a|an|the|my|our|and|to|at|me|it|him|her|them|this|that|all|everyone|team)$/i

/** "Please wake up Ana Lee." gives "Ana Lee". */
export function parseNameAfterPrefix(text: string, prefix: RegExp): string | undefined {
  const line = withoutFiller(text)
  const found = prefix.exec(line)
  if (found?.index !== 0) return undefined
  const words = withoutFiller(line.slice(found[0].length)).split(' ')
  const isName = words.length <= 2 && words.every(word => NAME_WORD.test(word) && !STOP_WORD.test(word))
  return isName ? words.join(' ') : undefined
}

const withoutFiller = (text: string) => collapseSpaces(text).replace(FILLER, '').trim()
