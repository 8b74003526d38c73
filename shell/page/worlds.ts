/**
 * A page's own scripts and the application's script run in two worlds: they share the page's elements, but none of
 * their objects. Calls between them are events on an element that only the two of them know, and are answered at once.
 * Both functions here are also inserted into the page as text, so they use nothing from outside.
 */

// Any function that a page calls. The application's script gives it its types.
// biome-ignore lint/suspicious/noExplicitAny: the functions of either side
export type AnyFunction = (...args: any[]) => any

export interface OtherWorld {
  /** Lets the other world call a function. Returns the function's id there; the first one is 1. */
  share(own: AnyFunction): number
  /** Returns a function of the other world by its id. */
  shared(id: number): AnyFunction
}

/**
 * A value as it is passed to the other world: the value itself, or the id of a function or promise, which can't leave
 * its world.
 */
export type Parcel =
  | ['value' | 'error', unknown]
  | ['function' | 'promise', number]
  | ['group', [string, Parcel][]]
  /** A long text, or a long list as JSON, that was sent ahead. */
  | ['text' | 'list', null]

export function joinWorlds(line: EventTarget, here: string, there: string): OtherWorld {
  const own = new Map<number, AnyFunction>()
  const promised = new Map<number, [resolve: (value: unknown) => void, reject: (error: unknown) => void]>()
  const unused = new FinalizationRegistry<number>(id => tell('unused', id))
  let lastId = 0
  let answer: Parcel | undefined
  const texts: string[] = []

  hear('call', (id: number, args: Parcel[]) => {
    let result: unknown
    try {
      const values = args.map(unwrap)
      result = own.get(id)?.(...values)
    } catch (error) {
      return tell('answer', failure(error))
    }
    if (result !== undefined) tell('answer', wrap(result))
  })
  hear('answer', (parcel: Parcel) => {
    answer = parcel
  })
  hear('settle', (id: number, parcel: Parcel) => {
    const [resolve, reject] = promised.get(id)!
    promised.delete(id)
    if (parcel[0] === 'error') reject(parcel[1])
    else resolve(unwrap(parcel))
  })
  line.addEventListener(`${here} text`, event => texts.push((event as CustomEvent<string>).detail))
  hear('unused', (id: number) => own.delete(id))

  return { share, shared }

  function share(fn: AnyFunction): number {
    own.set(++lastId, fn)
    return lastId
  }

  function shared(id: number): AnyFunction {
    const call = (...args: unknown[]) => {
      answer = undefined
      tell('call', id, args.map(wrap))
      const result = answer
      answer = undefined
      return result && unwrap(result)
    }
    unused.register(call, id)
    return call
  }

  function wrap(value: unknown): Parcel {
    if (typeof value === 'string' && value.length > 10_000) return sendAhead('text', value)
    // The browser copies many small records far more slowly than JSON does, and they are sent to the main process as
    // JSON anyway.
    if (Array.isArray(value) && value.length > 1000) return sendAhead('list', JSON.stringify(value))
    if (typeof value === 'function') return ['function', share(value as AnyFunction)]
    if (!(value instanceof Promise)) return ['value', value]
    const id = ++lastId
    value.then(
      result => tell('settle', id, wrap(result)),
      error => tell('settle', id, failure(error)),
    )
    return ['promise', id]
  }

  /** Sends a long text in an event of its own, because then the browser doesn't copy it. */
  function sendAhead(kind: 'text' | 'list', text: string): Parcel {
    line.dispatchEvent(new CustomEvent(`${there} text`, { detail: text }))
    return [kind, null]
  }

  function unwrap(parcel: Parcel): unknown {
    switch (parcel[0]) {
      case 'error':
        throw parcel[1]
      case 'text':
        return texts.shift()
      case 'list':
        return JSON.parse(texts.shift()!)
      case 'function':
        return shared(parcel[1])
      case 'promise':
        return new Promise((resolve, reject) => promised.set(parcel[1], [resolve, reject]))
      default:
        return parcel[1]
    }
  }

  function failure(error: unknown): Parcel {
    return ['error', error instanceof Error ? error : new Error(String(error))]
  }

  function tell(what: string, ...detail: unknown[]) {
    line.dispatchEvent(new CustomEvent(`${there} ${what}`, { detail }))
  }

  function hear(what: string, listener: AnyFunction) {
    line.addEventListener(`${here} ${what}`, event => {
      const { detail } = event as CustomEvent<unknown[] | null>
      if (detail) return listener(...detail)
      // If one value can't be copied, the browser passes nothing at all.
      texts.length = 0
      tell('answer', ['error', new TypeError('This value cannot leave its page.')])
    })
  }
}

/** Runs in the page's own world, before the page's scripts: adds what the application's script exposes. */
export function awaitApplication(page: object, document: EventTarget, join: typeof joinWorlds): void {
  document.addEventListener(
    'application-script',
    event => {
      const { relatedTarget } = event as Event & { relatedTarget: EventTarget }
      const application = join(relatedTarget, 'page', 'application')
      application.share((name: string, parcel: Parcel) => {
        Object.defineProperty(page, name, { value: open(parcel), enumerable: true })
      })
      function open([kind, content]: Parcel): unknown {
        if (kind === 'function') return application.shared(content)
        if (kind !== 'group') return content
        return Object.freeze(Object.fromEntries(content.map(([key, parcel]) => [key, open(parcel)])))
      }
    },
    { once: true },
  )
}
