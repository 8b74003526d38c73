import { machine } from '../../ui/machine'

const isMac = machine.platform === 'darwin'

/** A chord as a sentence names it: "Cmd+I" on a Mac, "Ctrl+I" elsewhere. */
export const chordName = (macName: string): string =>
  isMac ? macName : macName.replace('Cmd', 'Ctrl').replace('Option', 'Alt')

/** As it is printed on the person's keyboard. */
export const shortcut = (key: string, { shift = false } = {}): string =>
  isMac ? `${shift ? '⇧' : ''}⌘${key}` : `Ctrl+${shift ? 'Shift+' : ''}${key}`
