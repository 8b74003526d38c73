/**
 * Switches for the browser, collected until it starts, and the switches with which the application itself was started.
 */

const appended = new Map<string, string>()

export const commandLine = {
  /** Must be called before the browser starts. A later value replaces an earlier one. */
  appendSwitch(name: string, value = ''): void {
    appended.set(name, value)
  },
  hasSwitch: (name: string): boolean => appended.has(name) || given(name) !== undefined,
}

/** Returns the switches in the form that the browser takes. */
export const appendedSwitches = (): string[] =>
  [...appended].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`))

function given(name: string): string | undefined {
  const argument = process.argv
    .slice(2)
    .findLast(text => text === `--${name}` || text.startsWith(`--${name}=`))
  return argument?.slice(`--${name}=`.length)
}
