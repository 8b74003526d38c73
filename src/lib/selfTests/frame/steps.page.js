/** Shared by the page scripts of all self-tests: waiting, reading the page, finding controls, and reporting errors. */

let deadline = 0

/** @param {number} timeoutMs */
export function startClock(timeoutMs) {
  deadline = Date.now() + timeoutMs
}

/** @param {number} ms */
export const sleep = ms => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Calls `look` until it finds something, at least once and never past the script's deadline. Returns its last result.
 * @template Found
 * @param {() => Found | Promise<Found>} look
 * @returns {Promise<Found>}
 */
export async function waitFor(look, everyMs = 250, withinMs = Infinity) {
  const end = Math.min(deadline, Date.now() + withinMs)
  for (;;) {
    const found = await look()
    if (found || Date.now() >= end) return found
    await sleep(everyMs)
  }
}

export class FailedCheck extends Error {
  /** @param {string} sentence @param {object} [fields] What the answer shall tell beside it. */
  constructor(sentence, fields) {
    super(sentence)
    this.fields = fields
  }
}

/**
 * Ends the surrounding steps (see `judged`) if `found` is empty.
 * @template Found
 * @param {Found} found @param {string} sentence @param {object} [fields]
 * @returns {Exclude<NonNullable<Found>, false>}
 */
export function need(found, sentence, fields) {
  if (!found) throw new FailedCheck(sentence, fields)
  return /** @type {Exclude<NonNullable<Found>, false>} */ (found)
}

/**
 * Waits for something, and ends the run without it.
 * @template Found
 * @param {() => Found | Promise<Found>} look @param {string} sentence
 * @param {{ everyMs?: number, withinMs?: number, details?: () => object | Promise<object> }} [how] `details` is read
 * after a failure.
 */
export async function gate(look, sentence, { everyMs = 150, withinMs = Infinity, details } = {}) {
  const found = await waitFor(look, everyMs, withinMs)
  return need(found, sentence, found ? undefined : await details?.())
}

/**
 * Runs the steps and returns their result, with the end of the page's text.
 * @param {number} excerptLength @param {() => Promise<object>} steps
 */
export async function judged(excerptLength, steps) {
  const verdict = await steps().then(
    fields => ({ ok: true, ...fields }),
    error => {
      if (error instanceof FailedCheck) return { ok: false, error: error.message, ...error.fields }
      throw error
    },
  )
  return { ...verdict, bodyExcerpt: bodyText().slice(-excerptLength) }
}

/** @param {string | null | undefined} text */
export const oneLine = text => (text ?? '').replace(/\s+/g, ' ').trim()

export const bodyText = () => oneLine(document.body.innerText)

/** @param {string} text */
export const shows = text => bodyText().includes(text)

/** Ignores upper and lower case. @param {string} text */
export const timesShown = text => bodyText().toLowerCase().split(text.toLowerCase()).length - 1

/** @param {string} selector @param {ParentNode} root @returns {HTMLElement | null} */
export const one = (selector, root = document) => root.querySelector(selector)

/** @param {string} selector @param {ParentNode} root @returns {HTMLElement[]} */
export const all = (selector, root = document) =>
  /** @type {HTMLElement[]} */ ([...root.querySelectorAll(selector)])

/** @param {HTMLElement | null | undefined} control */
export const enabled = control => (control && !control.matches(':disabled') ? control : null)

/** @param {string} label */
export const buttonLabelled = label => one(`button[aria-label="${CSS.escape(label)}"]`)

/** @param {string} label */
export const availableButton = label => enabled(buttonLabelled(label))

/** @param {string} text */
export const buttonReading = text => all('button').find(button => oneLine(button.textContent) === text)

/** @param {string} text */
export const withExactText = text => all('body *').find(element => element.textContent?.trim() === text)

/**
 * React ignores a value that is merely assigned.
 * @param {HTMLTextAreaElement | HTMLInputElement} field @param {string} text
 */
export function typeInto(field, text) {
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

export const turnSidebarToChats = () => one('[data-sidebar-mode="chats"][aria-selected="false"]')?.click()

/** The sidebar's row of a chat, or its title if it is in no row. @param {HTMLElement} title */
export const chatRowOf = title =>
  /** @type {HTMLElement} */ (title.closest('[class*="group/thread"]') ?? title)

/** Shows the chats in the sidebar, with all projects expanded. */
export function showChats() {
  turnSidebarToChats()
  for (const project of all('button[title="Show threads"]')) project.click()
}

/** Returns whether the window would have started in another view. */
export function beginWithChats() {
  const key = 'tarquen:default-main-view:v1'
  const changed = localStorage.getItem(key) !== 'chat'
  localStorage.setItem(key, 'chat')
  // Otherwise, the reload would return to the previous place.
  sessionStorage.clear()
  return { ok: true, changed }
}
