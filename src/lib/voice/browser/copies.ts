/** The texts about a page that go to the clipboard. Writing is an action's last step, so a failure leaves it alone. */
import type { Fields } from '../../base/json/fields'
import type { FrontPage } from '../actions/browser/frontTab'
import type { Desktop } from '../actions/desktop'
import type { Done } from '../actions/outcome'
import { joinLines } from '../actions/words'

/** Begins with the page's title and address. */
export const pageText = ({ title, url }: FrontPage, lines: readonly unknown[], longest: number): string =>
  joinLines([title && `Title: ${title}`, url && `URL: ${url}`, ...lines], longest)

export const numbered = (lines: readonly string[]): string[] => lines.map((line, at) => `${at + 1}. ${line}`)

/** Writes a composed text, and tells its length. */
export async function copyText(
  { clipboard }: Desktop,
  text: string,
  message: string,
  observed: Fields,
): Promise<Done> {
  await clipboard.writeText(text)
  return { message, observed: { ...observed, characterCount: text.length } }
}
