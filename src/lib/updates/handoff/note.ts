/** The note that the old version leaves for the next start when it quits for an update. */
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../../base/files/writeFileAtomic'
import { numberOf, recordOf, textOf } from '../../base/json/fields'

export const HANDOFF_FILE = 'update-handoff.json'

export interface HandoffNote {
  ts: number
  fromVersion: string
  toVersion: string | null
  noticePid: number | null
  /** How often the old version was opened during the update and sent away. */
  reopens: number
}

/** Null for an unreadable note, which must never keep the person out. */
export function readHandoff(folder: string): HandoffNote | null {
  try {
    const note = recordOf(JSON.parse(readFileSync(join(folder, HANDOFF_FILE), 'utf8')))
    const ts = numberOf(note.ts)
    if (ts === null) return null
    return {
      ts,
      fromVersion: textOf(note.fromVersion),
      toVersion: textOf(note.toVersion) || null,
      noticePid: numberOf(note.noticePid),
      reopens: numberOf(note.reopens) ?? 0,
    }
  } catch {
    return null
  }
}

/** Returns whether it was written. */
export function writeHandoff(folder: string, note: HandoffNote): boolean {
  try {
    mkdirSync(folder, { recursive: true })
    writeFileAtomicSync(join(folder, HANDOFF_FILE), JSON.stringify(note))
    return true
  } catch {
    return false
  }
}

export function clearHandoff(folder: string): void {
  try {
    rmSync(join(folder, HANDOFF_FILE))
  } catch {
    // After five minutes the note has no effect anyway.
  }
}
