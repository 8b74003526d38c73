/**
 * The page's line to the main process: a socket that opens with a secret word. The word is made up here and told to the
 * main process through the browser, which guarantees from which document it comes. The line opens when a document first
 * needs it, since many never do.
 */
import type { ToMain, ToPage } from './messages'
import { notify } from './notices'

interface Asked {
  resolve: (answer: unknown) => void
  reject: (error: Error) => void
}

const REOPEN_AFTER_MS = 100

const asked = new Map<number, Asked>()
let lastId = 0
let push = (_channel: string, _args: unknown[]) => {}
/** Messages from before the socket was open. */
let early: string[] = []
let socket: WebSocket | undefined

export function post(message: ToMain): void {
  const text = JSON.stringify(message)
  socket ??= open()
  if (socket.readyState === WebSocket.OPEN) socket.send(packed(text))
  else early.push(text)
}

/** Posts a message and returns its answer. The main process answers under the message's id. */
export function ask(message: (id: number) => ToMain): Promise<unknown> {
  const id = ++lastId
  return new Promise((resolve, reject) => {
    asked.set(id, { resolve, reject })
    post(message(id))
  })
}

/** Sets the listener for what the main process sends without being asked. */
export function onPush(listener: typeof push): void {
  push = listener
  socket ??= open()
}

function open(): WebSocket {
  const word = crypto.getRandomValues(new Uint32Array(8)).join('-')
  notify('hello', word, location.origin)
  const opening = new WebSocket(`${pageStart.server}/${word}`)
  let stood = false
  opening.onopen = () => {
    stood = true
    for (const text of early) opening.send(packed(text))
    early = []
  }
  opening.onmessage = ({ data }) => receive(JSON.parse(data))
  opening.onclose = () => {
    for (const { reject } of asked.values()) reject(new Error('The line to the application is down.'))
    asked.clear()
    early = []
    socket = undefined
    // The browser restarts its network process now and then. If the line never opened, the page forbids it, and trying
    // again is no use.
    if (stood) setTimeout(() => (socket ??= open()), REOPEN_AFTER_MS)
  }
  return opening
}

function receive(message: ToPage) {
  if (message[0] === 'push') return push(message[1], message[2])
  const [outcome, id, content] = message
  const waiting = asked.get(id)
  asked.delete(id)
  if (outcome === 'done') waiting?.resolve(content)
  else waiting?.reject(new Error(content))
}

const encoder = new TextEncoder()
/**
 * A buffer that every message reuses: for a long text, allocating new memory takes longer than the rest of sending it.
 */
const room = new Uint8Array(2 * 1024 * 1024)

/**
 * Returns a message as bytes, which the socket copies. If it doesn't fit into the buffer it stays text. The main
 * process accepts both.
 */
function packed(text: string): Uint8Array<ArrayBuffer> | string {
  const { read, written } = encoder.encodeInto(text, room)
  return read === text.length ? room.subarray(0, written) : text
}
