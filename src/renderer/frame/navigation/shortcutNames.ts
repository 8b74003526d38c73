import { machine } from '../../ui/machine'

const isMac = machine.platform === 'darwin'

/** As it is printed on the person's keyboard. */
export const shortcut = (key: string, { shift = false } = {}): string =>
  isMac ? `${shift ? '⇧' : ''}⌘${key}` : `Ctrl+${shift ? 'Shift+' : ''}${key}`
