/** Notifications of the system, outside of the application's windows. */
import { EventEmitter } from 'node:events'
import { ShellEvent } from '../events'

export interface NotificationOptions {
  title: string
  body?: string
  silent?: boolean
  /**
   * Buttons. They appear only if a Linux desktop shows the notification. Elsewhere only the whole notification can be
   * clicked.
   */
  actions?: { type: 'button'; text: string }[]
}

/** How a notification ended: by a click, by the button with this index, or otherwise. */
export type Outcome = 'click' | number | 'close'

export interface ShownNotice {
  outcome: Promise<Outcome>
  close(): Promise<unknown>
}

interface NotificationEvents {
  show: [event: ShellEvent]
  click: [event: ShellEvent]
  action: [event: ShellEvent, index: number]
  close: [event: ShellEvent]
  failed: [event: ShellEvent, error: string]
}

export class Notification extends EventEmitter<NotificationEvents> {
  /** If the desktop has no notifications, the browser shows its own. */
  static isSupported = (): boolean => true

  readonly #options: NotificationOptions
  #shown: Promise<ShownNotice> | undefined

  constructor(options: NotificationOptions) {
    super()
    this.#options = options
  }

  show(): void {
    this.close()
    this.#shown = import('./showNotice').then(({ showNotice }) => showNotice(this.#options))
    void this.#shown.then(
      notice => this.#follow(notice),
      (error: Error) => this.emit('failed', new ShellEvent(), error.message),
    )
  }

  close(): void {
    // If this fails, the notification was never shown or has gone already.
    this.#shown?.then(notice => notice.close()).catch(() => {})
    this.#shown = undefined
  }

  async #follow(notice: ShownNotice) {
    this.emit('show', new ShellEvent())
    const outcome = await notice.outcome
    if (outcome === 'click') this.emit('click', new ShellEvent())
    else if (outcome !== 'close') this.emit('action', new ShellEvent(), outcome)
    this.emit('close', new ShellEvent())
  }
}
