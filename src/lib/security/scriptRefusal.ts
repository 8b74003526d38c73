import { LISTED_AS } from './privacyPanes'

/** macOS's numbers for what the person hasn't allowed: another application, or its keys and windows. */
const NOT_ALLOWED = ['-1743', '1002', '-25211']

/** What `osascript` complained of, without the place in the script and the number, and with the way out where there is one. */
export function scriptRefusal(complaint: string): string {
  const [, words = complaint, code = ''] =
    /execution error: (?:Error(?: on line \d+)?: )*(.+?)(?: \((-?\d+)\))?$/s.exec(complaint.trim()) ?? []
  return NOT_ALLOWED.includes(code) ? `${words} ${LISTED_AS}` : words
}
