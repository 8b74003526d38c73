/**
 * The way to the page in the front tab of the person's own browser: ask which application is in front, send one script,
 * read its answer. Nothing is tried again, because a script that timed out may still act.
 */
import { type Fields, recordOf, recordsOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { clampInteger } from '../../base/text/clampInteger'
import { type FrontPage, isSupportedBrowser, readFrontTab, runInFrontTab } from '../actions/browser/frontTab'
import type { PageActionKind } from '../actions/browser/pageKinds'
import type { Desktop } from '../actions/desktop'
import { type Done, fail } from '../actions/outcome'
import { compactVoiceText } from '../actions/words'

export type PageAction = (desktop: Desktop, payload: Fields) => Promise<Done>

/** The rows that one family adds to the table in `runPageAction.ts`. */
export type PageActions = Partial<Record<PageActionKind, PageAction>>

export function requireBrowser(frontApp: string): void {
  if (!isSupportedBrowser(frontApp)) fail(`Current app is ${frontApp || 'not a supported browser'}.`)
}

/** `unparsed` is the sentence for an answer that is no JSON. The page is a stranger: any field may hold anything. */
export async function askPage(
  desktop: Desktop,
  script: string,
  unparsed: string,
): Promise<{ front: FrontPage; page: Fields }> {
  const { front, answer } = await runPageScript(desktop, script, unparsed)
  return { front, page: recordOf(answer) }
}

export async function askPageForList(
  desktop: Desktop,
  script: string,
  unparsed: string,
): Promise<{ front: FrontPage; items: Fields[] }> {
  const { front, answer } = await runPageScript(desktop, script, unparsed)
  return { front, items: recordsOf(answer) }
}

/** The texts that `bounds` names, each on one line and within its bound. */
export const bounded = <Name extends string>(page: Fields, bounds: Record<Name, number>) =>
  Object.fromEntries(
    Object.entries<number>(bounds).map(([name, longest]) => [name, compactVoiceText(page[name], longest)]),
  ) as Record<Name, string>

export const headingLevel = ({ level }: Fields): number => clampInteger(level, 1, 6, 1)

/** The code with which the page refused. */
export const reasonOf = (page: Fields, otherwise: string): string =>
  compactVoiceText(page.error, 120) || otherwise

async function runPageScript(desktop: Desktop, script: string, unparsed: string) {
  const { front, browser } = await readFrontTab(desktop)
  requireBrowser(front.frontApp)
  const answer = jsonOf((await runInFrontTab(desktop, browser, script)) || '{}')
  return { front, answer: answer ?? fail(unparsed) }
}
