import type { PageMachine } from '../../types/window'

/** The computer as the main process knows it. A page outside the application, such as the gallery, is on no Mac. */
export const machine: PageMachine = globalThis.window?.__NUVRO_MACHINE__ ?? { platform: 'linux', arch: 'x64' }

/** Texts that are written for a Mac, as somebody with another system should read them. */
export const onThisComputer = (text: string): string =>
  machine.platform === 'darwin' ? text : text.replaceAll('this Mac', 'this computer')
