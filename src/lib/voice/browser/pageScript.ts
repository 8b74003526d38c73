/**
 * Makes one expression of a call to page code. That code lies in `.page.js` files, which are checked as a page's and
 * bundled as text. The files of one script share one scope: their imports are dropped, so none may rename.
 */
import { withoutModuleSyntax } from '../../base/text/withoutModuleSyntax'
import elements from './page/elements.page.js?raw'
import lookup from './page/lookup.page.js?raw'
import reach from './page/reach.page.js?raw'
import * as wordLists from './wordLists'

const PATTERNS = Object.entries(wordLists).map(([name, pattern]) => `const ${name} = ${pattern}`)

/** The script that calls an exported function and answers its result as JSON. Arguments travel as JSON too. */
export type PageCode = (name: string, ...args: unknown[]) => string

/** `files` come in import order. The code that finds elements and the word lists are always included. */
export function pageCode(...files: string[]): PageCode {
  const source = [...PATTERNS, ...[elements, reach, lookup, ...files].map(withoutModuleSyntax)].join('\n')
  return (name, ...args) =>
    `(() => {\n${source}\nreturn JSON.stringify(${name}(...${JSON.stringify(args)}))\n})()`
}
