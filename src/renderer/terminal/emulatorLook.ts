import type { ITerminalOptions } from '@xterm/xterm'

/** The emulator can't use CSS variables, so it gets their values at its place in the page. */
export function emulatorLook(holder: HTMLElement): ITerminalOptions {
  const style = getComputedStyle(holder)
  const value = (name: string) => style.getPropertyValue(`--${name}`).trim()
  const [dark, light] =
    style.colorScheme === 'light' ? [value('ink'), value('line')] : [value('line'), value('ink')]
  const [red, green, yellow] = [value('danger'), value('success'), value('gold-ink')]
  const [blue, magenta, cyan] = [value('code-function'), value('code-number'), value('code-type')]
  return {
    fontFamily: value('font-mono'),
    fontSize: Number.parseFloat(value('text-small')),
    // biome-ignore format: a palette
    theme: {
      background: value('background'),
      foreground: value('ink'),
      cursor: value('accent'),
      cursorAccent: value('on-accent'),
      selectionBackground: value('accent-line'),
      black: dark, brightBlack: value('ink-3'),
      white: light, brightWhite: light,
      red, brightRed: red,
      green, brightGreen: green,
      yellow, brightYellow: yellow,
      blue, brightBlue: blue,
      magenta, brightMagenta: magenta,
      cyan, brightCyan: cyan,
    },
  }
}
