import { app } from '../app'
import type { Engine } from '../browser/engine'
import { type DialogParent, type FormAnswer, heightOf, openDialogWindow } from './dialogWindow'
import type { Html } from './html'
import { messageForm } from './messageForm'

export interface MessageBoxOptions {
  message: string
  detail?: string
  title?: string
  type?: 'none' | 'info' | 'error' | 'question' | 'warning'
  buttons?: string[]
  /** The button that has the focus when the box opens, and that Enter presses. */
  defaultId?: number
  /** The button that Escape and closing the box stand for. */
  cancelId?: number
  /** Has no effect: buttons always look like buttons here. */
  noLink?: boolean
  /** Closes the box as if it had been cancelled. */
  signal?: AbortSignal
}

export interface MessageBoxReturnValue {
  response: number
  checkboxChecked: boolean
}

const WIDTH = 500
const HIGHEST = 600

export async function askMessage(
  engine: Engine,
  parent: DialogParent | undefined,
  options: MessageBoxOptions,
): Promise<MessageBoxReturnValue> {
  const { title = app.getName(), message, detail, signal } = options
  const buttons = options.buttons?.length ? options.buttons : ['OK']
  const defaultId = buttons[options.defaultId ?? 0] === undefined ? 0 : (options.defaultId ?? 0)
  const cancelId = options.cancelId ?? cancelButton(buttons)
  const form = messageForm({ message, detail, buttons, defaultId })
  const answer = await askForm(engine, parent, form, { title, signal })
  return { response: answer ? Number(answer.pressed || defaultId) : cancelId, checkboxChecked: false }
}

/** Shows a form in a window of its height. Returns null if the person closes it, or `signal` does. */
export async function askForm(
  engine: Engine,
  parent: DialogParent | undefined,
  form: Html,
  { title, signal }: { title: string; signal?: AbortSignal },
): Promise<FormAnswer | null> {
  const height = Math.min(await heightOf(engine, form, WIDTH), HIGHEST)
  const window = await openDialogWindow(engine, {
    title,
    size: { width: WIDTH, height },
    parent,
    unasked: true,
  })
  // The window may have closed by itself at that very moment.
  const withdraw = () => void window.close().catch(() => {})
  signal?.addEventListener('abort', withdraw)
  const answer = signal?.aborted ? null : await window.ask(form)
  signal?.removeEventListener('abort', withdraw)
  await window.close()
  return answer
}

/**
 * Returns the index of the cancel button, as Electron does: the first button labelled "Cancel" or "No", else the first
 * one.
 */
function cancelButton(buttons: string[]): number {
  const index = buttons.findIndex(label => /^(cancel|no)$/i.test(label))
  return Math.max(index, 0)
}
