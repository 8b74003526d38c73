/** A driver's code for the page is in `.page.js` files, which are checked as a page's and bundled as text. */
import { withoutModuleSyntax } from '../../base/text/withoutModuleSyntax'
import steps from './steps.page.js?raw'

/** Returns the script's text for a given time limit. */
export type PageCall = (timeoutMs: number) => string

/**
 * Returns a function that calls these files' exports, with arguments passed as JSON. The files must be in import order;
 * `steps.page.js` is always included.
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
