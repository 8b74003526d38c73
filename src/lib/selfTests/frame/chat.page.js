/** Steps in a chat that the runner has prepared. */
import {
  availableButton,
  chatRowOf,
  need,
  one,
  showChats,
  shows,
  sleep,
  typeInto,
  waitFor,
  withExactText,
} from './steps.page.js'

/** Saved in a reply that a reload interrupted, but never shown. */
export const INTERRUPTED_NOTE = '[interrupted: app refreshed while this turn was running. Retry to continue.]'
export const BUSY_ENGINE = 'already running a turn'
export const NO_COMPOSER = 'message textarea did not render'

export const composer = () => document.querySelector('textarea')

/**
 * Returns whether the chat showed its `ready` sentence; if not, the next step reports what is missing.
 * @param {{ title: string, ready: string, missing?: string }} chat
 */
export async function openThread({ title, ready, missing = `${title} thread did not render` }) {
  await waitFor(() => {
    showChats()
    return composer() && withExactText(title)
  })
  chatRowOf(need(withExactText(title), missing)).click()
  return Boolean(await waitFor(() => composer() && shows(ready)))
}

/** Types the text, and presses the send button. @param {string} text */
export async function submit(
  text,
  { button = 'Send', noComposer = NO_COMPOSER, noButton = 'send button unavailable', pauseMs = 100 } = {},
) {
  typeInto(need(composer(), noComposer), text)
  await sleep(pauseMs)
  need(availableButton(button), noButton).click()
}

/** Returns the button that stops the turn. @param {string} text */
export async function startTurn(text) {
  await submit(text)
  return need(await waitFor(() => availableButton('Stop'), 100), 'stop button unavailable after send')
}

export const showsStoppedTurn = () => shows('[stopped by user]') || one('[data-interrupted-actions]') !== null

export const offersRetry = () =>
  one('[data-interrupted-actions="true"] [data-interrupted-action="retry"]:enabled') !== null
