import { type Html, html } from './html'

export interface MessageForm {
  message: string
  detail?: string
  buttons: string[]
  /** The place of the button that has the focus. */
  defaultId: number
}

/** Names from outside stand in a question. One with such a mark would turn the rest of the sentence around. */
const inReadingOrder = (text: string) => text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

/** Each button answers its place in the row. */
export const messageForm = ({ message, detail, buttons, defaultId }: MessageForm): Html =>
  html`<form>
    <div class="text"><h1>${inReadingOrder(message)}</h1>${detail !== undefined && html`<p>${inReadingOrder(detail)}</p>`}</div>
    <footer>${buttons.map(
      (label, index) =>
        html`<button value="${index}"${index === defaultId && html` class="default" data-first`}>${label}</button>`,
    )}</footer>
  </form>`
