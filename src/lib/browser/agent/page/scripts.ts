/**
 * The texts of the scripts that run in a web page. Their code lies in the `.page.js` files beside this one, which are
 * checked as a page's and bundled as text. They import nothing but `elements.page.js`, and may hold none of the words
 * that `inPage` refuses.
 */
import { withoutModuleSyntax } from '../../../base/text/withoutModuleSyntax'
import actions from './actions.page.js?raw'
import describe from './describe.page.js?raw'
import elements from './elements.page.js?raw'
import snapshot from './snapshot.page.js?raw'

const REF = /^(?!0+$)\d+$|^(?:[fs]\d+\.)+\d+$/

/** An element's number from a read, such as "3" or "f1.3". Null for anything else. */
export function refOf(value: unknown): string | null {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  return REF.test(text) ? text : null
}

export const snapshotScript = (words = ''): string => script(snapshot, `snapshot(${literals(words)})`)

/** Without `ref`, describes the focused element. */
export const describeScript = (ref: string | null, climb: boolean): string =>
  script(describe, `describe(${literals(ref, climb)})`)

/** `code` may use what `actions.page.js` exports. */
export const actionScript = (code: string): string => script(actions, code)

/** Reads an agent's expression for the whole page or one element. */
export const expressionScript = (expression: string, ref: string | null): string =>
  // The expression stands outside our script, whose names would hide the page's, and may end in a comment.
  `(expression => ${script(actions, `readExpression(${literals(ref)}, expression)`)})(function (el) { return (${expression}\n) })`

/** Values as the arguments of a call. */
export const literals = (...values: unknown[]): string =>
  values.map(value => JSON.stringify(value)).join(', ')

const script = (source: string, answer: string) =>
  `(() => {\n${withoutModuleSyntax(elements + source)}\nreturn ${answer}\n})()`
