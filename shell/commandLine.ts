/** Switches for the browser, gathered until it starts, and those with which the application itself was started. */

const appended = new Map<string, string>()

export const commandLine = {
  /** Has to come before the browser starts. A later value replaces an earlier one. */
  appendSwitch(name: string, value = ''): void {
    appended.set(name, value)
  },
  hasSwitch: (name: string): boolean => appended.has(name) || given(name) !== undefined,
  getSwitchValue: (name: string): string => appended.get(name) ?? given(name) ?? '',
}

/** As the browser takes them. */
export const appendedSwitches = (): string[] =>
  [...appended].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`))

function given(name: string): string | undefined {
  const argument = process.argv
    .slice(2)
    .findLast(text => text === `--${name}` || text.startsWith(`--${name}=`))
  return argument?.slice(`--${name}=`.length)
}
