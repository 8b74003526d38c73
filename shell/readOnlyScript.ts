import type { ProtocolSession } from './browser/protocolPipe'
import { contextOf } from './evaluate'

const WORLD = 'read only'

/**
 * Changes the world in which the code runs. Cookies and storage are removed, because what a site keeps there signs the
 * person in. The other functions only read, but the browser takes its own versions for changes, so they are written
 * again.
 */
const WORLD_START = `
  delete Document.prototype.cookie
  delete globalThis.localStorage
  delete globalThis.sessionStorage
  Document.prototype.getElementById = function (id) {
    return [...this.querySelectorAll('[id]')].find(element => element.id === id) ?? null
  }
  Element.prototype.matches = function (selector) {
    let root = this
    while (root.parentNode) root = root.parentNode
    return [...root.querySelectorAll(selector)].includes(this)
  }
  Element.prototype.closest = function (selector) {
    return this.matches(selector) ? this : (this.parentElement?.closest(selector) ?? null)
  }
  CSSStyleDeclaration.prototype.getPropertyValue = function (name) {
    return this[name] ?? ''
  }
  DOMRectReadOnly.prototype.toJSON = function () {
    const { x, y, width, height, top, right, bottom, left } = this
    return { x, y, width, height, top, right, bottom, left }
  }
`

/**
 * Runs code that may only read, and returns its result if that is a text. Returns null if the code would do more. The
 * browser itself refuses whatever would change the page, reach the network or run later, even if it is hidden in a
 * frame, a getter or a prototype. One thing gets past it: an async function that returns an object with a method
 * `then`, which is called afterwards. The code runs in a world of its own, which has the page's elements but none of
 * its objects, or among the page's own scripts.
 */
export async function runReadOnly(
  page: ProtocolSession,
  expression: string,
  amongPageScripts: boolean,
): Promise<string | null> {
  if (amongPageScripts) return textOf(page, { expression })
  const { identifier } = await page.send('Page.addScriptToEvaluateOnNewDocument', {
    source: WORLD_START,
    worldName: WORLD,
    runImmediately: true,
  })
  try {
    return await textOf(page, { expression, contextId: await contextOf(page, WORLD) })
  } finally {
    await page.send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
  }
}

async function textOf(
  page: ProtocolSession,
  code: { expression: string; contextId?: number },
): Promise<string | null> {
  // Only a text is accepted: returning an object or waiting for a promise would run more of the code, unguarded.
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    ...code,
    throwOnSideEffect: true,
  })
  return !exceptionDetails && result.type === 'string' ? result.value : null
}
