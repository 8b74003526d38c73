import { type Html, html } from './html'

export interface MessageForm {
  message: string
  detail?: string
  buttons: string[]
  /** The index of the button that has the focus. */
  defaultId: number
}

/**
 * Removes marks that change the writing direction. A question may contain names from outside, and such a mark in one
 * would reverse the rest of the sentence.
 */
const inReadingOrder = (text: string) => text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

/** Each button's value is its index. */
export const messageForm = ({ message, detail, buttons, defaultId }: MessageForm): Html =>
  html`<form>
    <div class="text"><h1>${inReadingOrder(message)}</h1>${detail !== undefined && html`<p>${inReadingOrder(detail)}</p>`}</div>
    <footer>${buttons.map(
      (label, index) =>
        html`<button value="${index}"${index === defaultId && html` class="default" data-first`}>${label}</button>`,
    )}</footer>
  </form>`
