/** Reads a window's start-up arguments, for the bridge script in its pages. */
import { APPLICATION_ORIGIN } from '../shell/addresses'
import type { WindowTarget } from '../src/lib/windows/windowTarget'

/**
 * Whether a page may have the bridge: only the main frame, and only the page for which the window was made. After going
 * to another address, the page has none.
 */
export function isBridgePage(page: { isMainFrame: boolean; address: string; args: string[] }): boolean {
  const expectedAddress = textAfter('--nuvro-renderer-url=', page.args)
  if (!page.isMainFrame || expectedAddress === undefined) return false
  try {
    const [expected, actual] = [new URL(expectedAddress), new URL(page.address)]
    if (!/^https?:$/.test(expected.protocol) || actual.origin !== expected.origin) return false
    // The development server may serve the page under any path.
    return expected.origin !== APPLICATION_ORIGIN || actual.pathname === expected.pathname
  } catch {
    return false
  }
}

/** Returns what the window was opened for, or null. */
export function readWindowTarget(args: string[]): WindowTarget | null {
  try {
    return JSON.parse(decodeURIComponent(textAfter('--nuvro-window-target=', args) ?? 'null'))
  } catch {
    return null
  }
}

export function readMachine(args: string[]) {
  const [platform, arch] = textAfter('--nuvro-machine=', args)?.split(',') ?? []
  return platform && arch ? { platform, arch, home: textAfter('--nuvro-home=', args) } : undefined
}

const textAfter = (prefix: string, args: string[]): string | undefined =>
  args.find(arg => arg.startsWith(prefix))?.slice(prefix.length)
