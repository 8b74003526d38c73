/** A driver's work in the page lies in `.page.js` files, which are checked as a page's and bundled as text. */
import { withoutModuleSyntax } from '../../base/text/withoutModuleSyntax'
import steps from './steps.page.js?raw'

/** The text of a script, once its time limit is known. */
export type PageCall = (timeoutMs: number) => string

/**
 * Answers a function that calls what these files export, with arguments that travel as JSON. They come in the order in
 * which they import each other; `steps.page.js` is always there.
 */
export function pageCode(...files: string[]): (name: string, ...args: unknown[]) => PageCall {
  const [shared, own] = [steps, files.join('\n')].map(withoutModuleSyntax)
  return (name, ...args) =>
    timeoutMs =>
      `(async () => {
${shared}
startClock(${timeoutMs})
try {
${own}
return await ${name}(...${JSON.stringify(args)})
} catch (error) {
return { ok: false, error: String(error?.message ?? error) }
}
})()`
}
