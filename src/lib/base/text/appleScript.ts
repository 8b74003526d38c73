import { cutText } from './plainText'

/** Text that can stand between the double quotes of an AppleScript string, cut to `longest` characters before. */
export function escapeAppleScriptString(value: unknown, longest = 240): string {
  const line = String(value ?? '')
    .replaceAll('\0', '')
    .replace(/[\r\n\u2028\u2029]+/g, ' ')
  return (longest > 0 ? cutText(line, longest) : line).replace(/[\\"]/g, '\\$&')
}

/**
 * Statements that make `name` the time which the text tells; none when it is no date. They set numbers, since a Mac reads
 * a written date by the rules of its own region, and refuses another's.
 */
export function appleScriptDate(name: string, text: string): string[] {
  const date = new Date(text)
  if (Number.isNaN(date.getTime())) return []
  return [
    `set ${name} to current date`,
    // Today may be a 31st, which the wanted month need not have.
    `set day of ${name} to 1`,
    `set year of ${name} to ${date.getFullYear()}`,
    `set month of ${name} to ${date.getMonth() + 1}`,
    `set day of ${name} to ${date.getDate()}`,
    `set time of ${name} to ${(date.getHours() * 60 + date.getMinutes()) * 60}`,
  ]
}
