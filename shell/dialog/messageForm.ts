import { type Html, html } from './html'

export interface MessageForm {
  message: string
  detail?: string
  buttons: string[]
  /** The place of the button that has the focus. */
  defaultId: number
}

/** Each button answers its place in the row. */
export const messageForm = ({ message, detail, buttons, defaultId }: MessageForm): Html =>
  html`<form>
    <div class="text"><h1>${message}</h1>${detail !== undefined && html`<p>${detail}</p>`}</div>
    <footer>${buttons.map(
      (label, index) =>
        html`<button value="${index}"${index === defaultId && html` class="default" data-first`}>${label}</button>`,
    )}</footer>
  </form>`
