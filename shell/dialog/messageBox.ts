import type { Engine } from '../browser/engine'
import type { Rectangle } from '../geometry'
import { openDialogWindow } from './dialogWindow'
import { type Html, html } from './html'

export interface MessageBoxOptions {
  message: string
  detail?: string
  title?: string
  type?: 'none' | 'info' | 'error' | 'question' | 'warning'
  buttons?: string[]
  /** The button that has the focus when the box opens. */
  defaultId?: number
  /** What Escape and closing the box answer. */
  cancelId?: number
  /** Buttons look like buttons here in any case. */
  noLink?: boolean
}

export interface MessageBoxReturnValue {
  response: number
  checkboxChecked: boolean
}

export async function showMessageBox(
  engine: Engine,
  over: Rectangle,
  options: MessageBoxOptions,
): Promise<MessageBoxReturnValue> {
  const window = await openDialogWindow(engine, { title: options.title ?? '', size: { width: 440, height: 150 }, over })
  const answer = await window.ask(messageForm(options))
  await window.close()
  return { response: Number(answer?.get('response') ?? cancelAnswer(options)), checkboxChecked: false }
}

function messageForm({ message, detail, buttons = ['OK'], defaultId = 0 }: MessageBoxOptions): Html {
  return html`<form>
    <div class="text"><h1>${message}</h1>${detail !== undefined && html`<p>${detail}</p>`}</div>
    <footer>${buttons.map(
      (label, index) =>
        html`<button name="response" value="${index}"${index === defaultId && html` data-default autofocus`}>${label}</button>`,
    )}</footer>
  </form>`
}

function cancelAnswer({ buttons = [], cancelId }: MessageBoxOptions): number {
  return cancelId ?? Math.max(0, buttons.findIndex(label => /^(cancel|no)$/i.test(label)))
}
