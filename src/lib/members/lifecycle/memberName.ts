/** The name under which a member is shown. It stands twice in the profile: in the front matter and as the title. */
import { trimmedTextOf } from '../../base/json/fields'
import { readFrontMatter } from '../../base/text/frontMatter'

export const MAX_NAME_LENGTH = 80

export function isPossibleName(name: string): boolean {
  const hasControlCharacter = [...name].some(character => character < ' ' || character === '\x7f')
  return name !== '' && name.length <= MAX_NAME_LENGTH && !hasControlCharacter
}

/** Whether the person has typed the name, in whatever case. */
export function teammateNameMatches(typed: unknown, name: unknown): boolean {
  const wanted = trimmedTextOf(name).toLowerCase()
  return wanted !== '' && trimmedTextOf(typed).toLowerCase() === wanted
}

/** The profile with another name, and all else as it was. */
export function withName(profile: string, name: string): string {
  const { block, body } = readFrontMatter(profile)
  const field = `name: ${JSON.stringify(name)}`
  // Functions, because a `$` in a replacement text has a meaning.
  const titled = body.replace(/^# .*/m, () => `# ${name}`)
  if (block === null) return `---\n${field}\n---\n\n${titled}`
  const head = profile.slice(0, profile.length - body.length)
  const named = /^name:/m.test(head)
    ? head.replace(/^name:.*/m, () => field)
    : head.replace(/\r?\n/, lineEnd => `${lineEnd}${field}${lineEnd}`)
  return named + titled
}
