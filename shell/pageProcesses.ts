/** The system's ids of the processes in which a page and its frames of other sites run. */
import type { ProtocolSession } from './browser/protocolPipe'

export class PageProcesses {
  #main = 0
  readonly #foreign = new Map<ProtocolSession, number>()

  /** 0 if the id isn't known, or if there is no process. */
  get main(): number {
    return this.#main
  }

  get all(): number[] {
    return [this.#main, ...this.#foreign.values()].filter(Boolean)
  }

  /** Reads the process id as soon as a document is there: a page that hangs can't tell it any more. */
  follow(page: ProtocolSession): void {
    page.on('Page.frameNavigated', async ({ frame }) => {
      if (frame.parentId) return
      this.forget()
      this.#main = await processIdOf(page)
    })
  }

  followForeign(frame: ProtocolSession): void {
    const ask = async () => void this.#foreign.set(frame, await processIdOf(frame))
    frame.on('Page.frameNavigated', ask)
    void ask()
  }

  forget(): void {
    this.#main = 0
    this.#foreign.clear()
  }
}

/**
 * Returns the id of a page's process. The protocol has no command for it, but the ids that a process creates begin with
 * its own: "4711.0".
 */
function processIdOf(session: ProtocolSession): Promise<number> {
  return Promise.all([
    session.send('DOM.enable'),
    session.send('DOM.performSearch', { query: '\0' }),
    session.send('DOM.disable'),
  ]).then(
    ([, { searchId }]) => Number(/^(\d+)\./.exec(searchId)?.[1] ?? 0),
    () => 0,
  )
}
