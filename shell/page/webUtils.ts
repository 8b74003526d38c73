import { ask } from './connection'

const received = new Map<number, File>()
let lastFile = 0

globalThis.receivedFile = id => received.get(id)

export const webUtils = {
  /** Returns the path of a file that the person dropped or picked; empty for a file that a script made. */
  async getPathForFile(file: File): Promise<string> {
    const id = ++lastFile
    received.set(id, file)
    try {
      return (await ask(answer => ['path', id, answer])) as string
    } finally {
      received.delete(id)
    }
  },
}
