/** The work begins with a frame, so that waiting for the screen doesn't count. A task after it runs once it is painted. */
export function untilPainted(work: () => unknown): Promise<number> {
  return new Promise(resolve =>
    requestAnimationFrame(() => {
      const begun = performance.now()
      work()
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => resolve(performance.now() - begun)
      port2.postMessage(null)
    }),
  )
}
