import type { ProtocolSession } from './browser/protocolPipe'
import { contextOf } from './evaluate'

const WORLD = 'read only'

/**
 * What a site keeps in the first three signs the person in. The others only read, and are written again because the
 * browser takes its own for changes.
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
 * Runs code that may only look, and answers the text that it leaves; null when it would do more. Whatever would change
 * the page, reach the network or run later is refused by the browser itself, wherever in a frame, a getter or a
 * prototype it hides. One thing gets past it: an async function that answers an object with a method `then`, which is
 * called afterwards.
 *
 * The code runs in a world of its own, which has the page's elements but none of its objects, or among the page's own.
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
  // To hand over an object or to wait for it would run more of its code, unguarded.
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    ...code,
    throwOnSideEffect: true,
  })
  return !exceptionDetails && result.type === 'string' ? result.value : null
}
