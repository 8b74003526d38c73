/** The waits of a connection that is being made. Each takes its first outcome and then leaves nothing behind. */

const ICE_WAIT_MS = 3000
const CHANNEL_WAIT_MS = 15_000

interface Wait {
  resolve(): void
  fail(message: string): void
  on(target: EventTarget, type: string, listener: () => void): void
  after(ms: number, listener: () => void): void
}

/** On a timeout, the offer goes with the candidates found so far. */
export const waitForIceGathering = (peer: RTCPeerConnection, signal: AbortSignal) =>
  waitFor(signal, ({ resolve, on, after }) => {
    const look = () => peer.iceGatheringState === 'complete' && resolve()
    on(peer, 'icegatheringstatechange', look)
    after(ICE_WAIT_MS, resolve)
    look()
  })

export const waitForDataChannelOpen = (
  channel: RTCDataChannel,
  peer: RTCPeerConnection,
  signal: AbortSignal,
) =>
  waitFor(signal, ({ resolve, fail, on, after }) => {
    on(channel, 'open', resolve)
    on(channel, 'error', () => fail('Realtime data channel failed before opening.'))
    on(channel, 'close', () => fail('Realtime data channel closed before opening.'))
    on(peer, 'connectionstatechange', () => {
      if (['failed', 'closed', 'disconnected'].includes(peer.connectionState))
        fail(`Realtime peer connection ${peer.connectionState} before the data channel opened.`)
    })
    after(CHANNEL_WAIT_MS, () =>
      fail(`Timed out waiting ${CHANNEL_WAIT_MS}ms for the Realtime data channel to open.`),
    )
    if (channel.readyState === 'open') resolve()
  })

/** Stops waiting if `signal` aborts. For work that can't be stopped itself, such as a question to the person. */
export async function unlessAborted<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  work.catch(() => {})
  await waitFor(signal, ({ resolve }) => void work.then(resolve, resolve))
  return work
}

async function waitFor(signal: AbortSignal, watch: (wait: Wait) => void): Promise<void> {
  signal.throwIfAborted()
  const listening = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const on: Wait['on'] = (target, type, listener) =>
    target.addEventListener(type, listener, { signal: listening.signal })
  try {
    await new Promise<void>((resolve, reject) => {
      on(signal, 'abort', () => reject(signal.reason))
      watch({
        resolve: () => resolve(),
        fail: message => reject(new Error(message)),
        on,
        after(ms, listener) {
          timer = setTimeout(listener, ms)
        },
      })
    })
  } finally {
    listening.abort()
    clearTimeout(timer)
  }
}
