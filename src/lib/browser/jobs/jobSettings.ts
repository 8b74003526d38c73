/** Whether the person has switched browser jobs on, and the name by which the backend knows this computer. */
import { randomUUID } from 'node:crypto'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

interface Saved {
  enabled: boolean
  desktopId: string
}

const OFF: Saved = { enabled: false, desktopId: '' }

export type JobSettings = ReturnType<typeof createJobSettings>

export function createJobSettings(file: string, queueFileOperation: QueueFileOperation) {
  const stored = createJsonFile({ file, empty: OFF, valueIn, queueFileOperation })
  let known: Saved | undefined

  async function read(): Promise<Saved> {
    const saved = known ?? (await stored.read().catch(() => OFF))
    // A change may have come in between.
    known ??= saved
    return known
  }

  const change = async (work: (saved: Saved) => Saved) => (known = await stored.change(work))

  return {
    isEnabled: async (): Promise<boolean> => (await read()).enabled,
    setEnabled: (enabled: boolean): Promise<unknown> => change(saved => ({ ...saved, enabled })),
    /** Made once, and of nothing that tells of the machine. */
    desktopId: async (): Promise<string> =>
      (await read()).desktopId ||
      (await change(saved => ({ ...saved, desktopId: saved.desktopId || `mac-${randomUUID()}` }))).desktopId,
  }
}

function valueIn(json: unknown): Saved | undefined {
  if (!isRecord(json)) return undefined
  const desktopId = /^mac-[\da-f-]{36}$/.exec(textOf(json.desktopId))?.[0] ?? ''
  return { enabled: json.enabled === true, desktopId }
}
