/** The link on which the tool serves a project's orb. Its key stays in the main process. */
export interface OrbAddress {
  url: string
  origin: string
  port: number
}

export const isOrbKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{43}$/.test(value)

export function orbAddress(port: number, token: string): OrbAddress {
  const origin = `http://127.0.0.1:${port}`
  return { url: `${origin}/?t=${token}`, origin, port }
}

/** The first link in the tool's output. Whatever host it names, the orb is reached on loopback. */
export function parseOrbLink(output: string): (OrbAddress & { host: string; token: string }) | null {
  for (const [, host, digits, token] of output.matchAll(
    /https?:\/\/([^\s/]+):(\d{1,5})\/\?t=([\w-]{43})(?![\w-])/g,
  )) {
    const port = Number(digits)
    if (port >= 1 && port <= 65_535) return { ...orbAddress(port, token!), host: host!, token: token! }
  }
  return null
}
