/** Types for the package, which has none. Only what the shell uses. */
declare module 'x11' {
  import type { EventEmitter } from 'node:events'
  import type { Socket } from 'node:net'

  /** Returns true if it has handled the error. */
  export type Reply<Answer> = (error: Error | null | undefined, answer: Answer) => boolean

  export interface Client extends EventEmitter {
    stream: Socket
    InternAtom(onlyIfThere: boolean, name: string, reply: Reply<number>): void
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ data: Buffer }>,
    ): void
    SendEvent(window: number, propagate: number, mask: number, event: Buffer, reply: Reply<void>): void
    GetKeyboardMapping(firstCode: number, count: number, reply: Reply<number[][]>): void
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      code: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<void>,
    ): void
    UngrabKey(window: number, code: number, modifiers: number, reply: Reply<void>): void
    require(extension: 'screen-saver', reply: Reply<ScreenSaver>): void
  }

  export interface ScreenSaver {
    QueryInfo(window: number, reply: Reply<{ idle: number }>): void
  }

  export interface Display {
    client: Client
    screen: { root: number }[]
    min_keycode: number
    max_keycode: number
  }

  const x11: {
    createClient(options: { shm: false }, reply: Reply<Display>): Client
    packEvent(event: object): Buffer
    eventMask: Record<'SubstructureRedirect' | 'SubstructureNotify', number>
  }
  export default x11
}
