/** The connection to a Linux desktop's X server, for what the browser can't do. */
import x11, { type Display, type Reply } from 'x11'

export interface XServer extends Display {
  root: number
}

let connection: Promise<XServer> | undefined

/** Returns the connection, which doesn't keep the process alive. Fails if there is no X server. */
export function xServer(): Promise<XServer> {
  connection ??= connect()
  connection.catch(forget)
  return connection
}

export const ask = <Answer>(request: (reply: Reply<Answer>) => void): Promise<Answer> =>
  new Promise((resolve, reject) =>
    request((error, answer) => {
      if (error) reject(error)
      else resolve(answer)
      return true
    }),
  )

async function connect(): Promise<XServer> {
  if (!process.env.DISPLAY) throw new Error('This desktop has no X server.')
  const display = await ask<Display>(reply =>
    x11.createClient({ shm: false }, reply).on('error', forget).on('end', forget),
  )
  display.client.stream.unref()
  return { ...display, root: display.screen[0]!.root }
}

function forget() {
  connection = undefined
}
