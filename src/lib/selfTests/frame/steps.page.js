/** What the page scripts of all self-tests do: wait, read the page, find its controls, and say what went wrong. */

let deadline = 0

/** @param {number} timeoutMs */
export function startClock(timeoutMs) {
  deadline = Date.now() + timeoutMs
}

/** @param {number} ms */
export const sleep = ms => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Looks until there is something, at least once and never past the script's deadline. Answers the last look.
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
 * Ends the steps around it (see `judged`) unless there is something.
 * @template Found
 * @param {Found} found @param {string} sentence @param {object} [fields]
 * @returns {Exclude<NonNullable<Found>, false>}
 */
export function need(found, sentence, fields) {
  if (!found) throw new FailedCheck(sentence, fields)
  return /** @type {Exclude<NonNullable<Found>, false>} */ (found)
}

/**
 * Waits for something without which the run ends.
 * @template Found
 * @param {() => Found | Promise<Found>} look @param {string} sentence
 * @param {{ everyMs?: number, withinMs?: number, told?: () => object | Promise<object> }} [how] `told` is read after a failure.
 */
export async function gate(look, sentence, { everyMs = 150, withinMs = Infinity, told } = {}) {
  const found = await waitFor(look, everyMs, withinMs)
  return need(found, sentence, found ? undefined : await told?.())
}

/**
 * The verdict on some steps, with what they report and the end of the page's text.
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

/** In any letter case. @param {string} text */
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
 * React takes no notice of a value that was merely assigned.
 * @param {HTMLTextAreaElement | HTMLInputElement} field @param {string} text
 */
export function typeInto(field, text) {
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

export const turnSidebarToChats = () => one('[data-sidebar-mode="chats"][aria-selected="false"]')?.click()

/** The sidebar's row of a chat, or its title where it stands in none. @param {HTMLElement} title */
export const chatRowOf = title =>
  /** @type {HTMLElement} */ (title.closest('[class*="group/thread"]') ?? title)

/** The sidebar turns to its chats, and every project unfolds. */
export function showChats() {
  turnSidebarToChats()
  for (const project of all('button[title="Show threads"]')) project.click()
}

/** Answers whether the window began in another view so far. */
export function beginWithChats() {
  const key = 'tarquen:default-main-view:v1'
  const changed = localStorage.getItem(key) !== 'chat'
  localStorage.setItem(key, 'chat')
  // Or the reload would come back to the place that it left.
  sessionStorage.clear()
  return { ok: true, changed }
}
