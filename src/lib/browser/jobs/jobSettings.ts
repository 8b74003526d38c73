/**
 * Whether the person has switched browser jobs on, and the name by which the backend knows this computer. The switch
 * belongs to the account: the next person's backend gets no browser unasked.
 */
import { randomUUID } from 'node:crypto'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

interface Saved {
  enabled: boolean
  desktopId: string
  /** In the form of `accountOwner`. Earlier versions saved no owner. */
  owner: string
}

const OFF: Saved = { enabled: false, desktopId: '', owner: '' }

export type JobSettings = ReturnType<typeof createJobSettings>

export interface JobSettingsNeeds {
  file: string
  queueFileOperation: QueueFileOperation
  /** Empty when nobody is signed in. */
  whoIsIn(): Promise<string>
}

export function createJobSettings({ file, queueFileOperation, whoIsIn }: JobSettingsNeeds) {
  const stored = createJsonFile({ file, empty: OFF, valueIn, queueFileOperation })
  let known: Saved | undefined

  async function read(): Promise<Saved> {
    const saved = known ?? (await stored.read().catch(() => OFF))
    // A change during the read wins.
    known ??= saved
    return known
  }

  const change = async (work: (saved: Saved) => Saved) => (known = await stored.change(work))

  return {
    async isEnabled(): Promise<boolean> {
      const [{ enabled, owner }, person] = await Promise.all([read(), whoIsIn()])
      if (enabled && !owner && person)
        await change(saved => ({ ...saved, owner: saved.owner || person })).catch(() => {})
      return enabled && (!owner || !person || owner === person)
    },

    async setEnabled(enabled: boolean): Promise<void> {
      const owner = await whoIsIn()
      await change(saved => ({ ...saved, enabled, owner }))
    },

    /** Created once, without any information about the machine. */
    desktopId: async (): Promise<string> =>
      (await read()).desktopId ||
      (await change(saved => ({ ...saved, desktopId: saved.desktopId || `mac-${randomUUID()}` }))).desktopId,
  }
}

function valueIn(json: unknown): Saved | undefined {
  if (!isRecord(json)) return undefined
  const desktopId = /^mac-[\da-f-]{36}$/.exec(textOf(json.desktopId))?.[0] ?? ''
  return { enabled: json.enabled === true, desktopId, owner: textOf(json.owner) }
}
