/** Steps in a chat that the runner has saved beforehand. */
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

/** Kept in a reply that a reload cut off, and never to be shown. */
export const INTERRUPTED_NOTE = '[interrupted: app refreshed while this turn was running. Retry to continue.]'
export const BUSY_ENGINE = 'already running a turn'
export const NO_COMPOSER = 'message textarea did not render'

export const composer = () => document.querySelector('textarea')

/**
 * Answers whether the chat came to show its `ready` sentence; the next step finds what is missing if not.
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

/** Types, and presses the button that takes the words. @param {string} text */
export async function submit(
  text,
  { button = 'Send', noComposer = NO_COMPOSER, noButton = 'send button unavailable', pauseMs = 100 } = {},
) {
  typeInto(need(composer(), noComposer), text)
  await sleep(pauseMs)
  need(availableButton(button), noButton).click()
}

/** Answers the button that stops it. @param {string} text */
export async function startTurn(text) {
  await submit(text)
  return need(await waitFor(() => availableButton('Stop'), 100), 'stop button unavailable after send')
}

export const showsStoppedTurn = () => shows('[stopped by user]') || one('[data-interrupted-actions]') !== null

export const offersRetry = () =>
  one('[data-interrupted-actions="true"] [data-interrupted-action="retry"]:enabled') !== null
