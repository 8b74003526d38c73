/**
 * What a page's main frame and its child frames show right now. A frame that loads another document counts as a new
 * frame, so that late messages of the old document are never taken for the new one's.
 */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser/protocolPipe'

export interface WebFrameMain {
  /** The document's address. It changes with navigation within the document. */
  readonly url: string
  readonly parent: WebFrameMain | null
  /** True once the frame has gone or shows another document. */
  isDestroyed(): boolean
}

class Frame implements WebFrameMain {
  gone = false

  constructor(
    public url: string,
    readonly parent: Frame | null,
  ) {}

  isDestroyed(): boolean {
    return this.gone || (this.parent?.isDestroyed() ?? false)
  }
}

export class Frames {
  readonly #frames = new Map<string, Frame>()
  readonly #contexts = new Map<number, string>()
  #main = new Frame('', null)
  #mainId = ''

  get main(): WebFrameMain {
    return this.#main
  }

  /** Returns the frame in which a script of ours runs. `id` is the browser's number for the script's world. */
  ofContext(id: number): WebFrameMain | undefined {
    return this.#frames.get(this.#contexts.get(id) ?? '')
  }

  /** The main frame counts even before it shows a document: it may only ever download a file. */
  has(id: string): boolean {
    return id === this.#mainId || this.#frames.has(id)
  }

  follow(page: ProtocolSession, mainFrame: string): void {
    this.#mainId = mainFrame
    page.on('Page.frameNavigated', ({ frame }) => this.#show(frame))
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.#frames.get(frameId)
      if (frame) frame.url = url
    })
    page.on('Page.frameDetached', ({ frameId }) => this.#leave(frameId))
    page.on('Runtime.executionContextCreated', ({ context: { id, auxData } }) =>
      this.#contexts.set(id, auxData.frameId),
    )
    page.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.#contexts.delete(executionContextId),
    )
    page.on('Runtime.executionContextsCleared', () => this.#contexts.clear())
  }

  destroy(): void {
    this.#main.gone = true
  }

  #show({ id, parentId, url, urlFragment = '' }: Protocol.Page.Frame) {
    this.#leave(id)
    const frame = new Frame(url + urlFragment, parentId ? (this.#frames.get(parentId) ?? this.#main) : null)
    this.#frames.set(id, frame)
    if (parentId) return
    this.#main.gone = true
    this.#main = frame
  }

  #leave(id: string) {
    const frame = this.#frames.get(id)
    if (frame) frame.gone = true
    this.#frames.delete(id)
  }
}
