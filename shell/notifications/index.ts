/** Notices of the system, outside of the application's windows. */
import { EventEmitter } from 'node:events'
import { ShellEvent } from '../events'

export interface NotificationOptions {
  title: string
  body?: string
  silent?: boolean
  /** Shown where a Linux desktop draws the notice. Elsewhere it can only be clicked as a whole. */
  actions?: { type: 'button'; text: string }[]
}

/** How a notice ended: by a click, by the button at this place, or otherwise. */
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
  /** Where the desktop has no notices the browser draws its own. */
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
    // One that failed or has gone needs no closing.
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
