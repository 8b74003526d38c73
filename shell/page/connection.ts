/**
 * The page's line to the main process: a socket that opens with a word only the two of them know. The word is drawn
 * here and told to the main process through the browser, which vouches for the document it comes from. The line opens
 * when a document first needs it, since many never do.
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
/** What was said before the socket stood. */
let early: string[] = []
let socket: WebSocket | undefined

export function post(message: ToMain): void {
  const text = JSON.stringify(message)
  socket ??= open()
  if (socket.readyState === WebSocket.OPEN) socket.send(packed(text))
  else early.push(text)
}

/** Posts a message that is answered under the number it is given. */
export function ask(message: (id: number) => ToMain): Promise<unknown> {
  const id = ++lastId
  return new Promise((resolve, reject) => {
    asked.set(id, { resolve, reject })
    post(message(id))
  })
}

/** Who gets what the main process pushes. */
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
    // The browser restarts its network part now and then. A line that never stood is one that the page forbids.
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
/** Each message is written over the last one: new memory for a long text takes longer than all else in sending it. */
const room = new Uint8Array(2 * 1024 * 1024)

/** As bytes, which the socket copies. What finds no room goes as text, and the main process takes both. */
function packed(text: string): Uint8Array<ArrayBuffer> | string {
  const { read, written } = encoder.encodeInto(text, room)
  return read === text.length ? room.subarray(0, written) : text
}
