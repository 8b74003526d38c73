/**
 * Makes one expression of a call to page code. That code lies in `.page.js` files, which are checked as a page's and
 * bundled as text. The files of one script share one scope: their imports are dropped, so none may rename.
 */
import { withoutModuleSyntax } from '../../base/text/withoutModuleSyntax'
import elements from './page/elements.page.js?raw'
import lookup from './page/lookup.page.js?raw'
import * as wordLists from './wordLists'

const PATTERNS = Object.entries(wordLists).map(([name, pattern]) => `const ${name} = ${pattern}`)

/** The script that calls an exported function and answers its result as JSON. Arguments travel as JSON too. */
export type PageCode = (name: string, ...args: unknown[]) => string

/** `files` come in the order in which they import each other; `elements.page.js`, `lookup.page.js` and the word lists are always there. */
export function pageCode(...files: string[]): PageCode {
  const source = [...PATTERNS, ...[elements, lookup, ...files].map(bare)].join('\n')
  return (name, ...args) => `(() => {\n${source}\nreturn JSON.stringify(${name}(...${literal(args)}))\n})()`
}

/** All of it becomes one literal of an AppleScript, and a third of it would be comments and indentation. */
const bare = (file: string) =>
  withoutModuleSyntax(file).replace(/^\s*\/\*\*(?:(?!\*\/).|\n)*\*\/$|^\s+/gm, '')

/** JSON leaves these two line breaks as they are, and AppleScript's escaping would make spaces of them. */
const literal = (value: unknown) =>
  JSON.stringify(value).replace(/[\u2028\u2029]/g, mark => `\\u${mark.charCodeAt(0).toString(16)}`)
