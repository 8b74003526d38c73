/**
 * On a Mac, if the old version is opened during the installation, its folder would be swapped while it runs. So it
 * quits again, at most twice. This runs first at every start: it waits for no program, and without a note it costs one
 * read.
 */

import { MINUTE_MS } from '../../base/durations'
import { isPidAlive } from '../../base/process/processIdentity'
import { isInstallerAtWork } from '../client/staging'
import { readHandoff, writeHandoff } from './note'
import { type NoticeNeeds, showUpdatingNotice } from './notice'

const HANDOFF_FRESH_MS = 5 * MINUTE_MS
const HANDOFF_MAX_REOPEN_EXITS = 2
const INSTALLER_RECHECK_MS = 250

export interface ReopenGuardNeeds extends NoticeNeeds {
  folder: string
  version: string
  exit: (code: number) => void
  pause?: (ms: number) => void
}

export function guardReopenDuringUpdate(needs: ReopenGuardNeeds): void {
  const { folder, version, machine, appPath, exit, pause = blockFor } = needs
  const note = machine.platform === 'darwin' ? readHandoff(folder) : null
  if (note?.fromVersion !== version || note.reopens >= HANDOFF_MAX_REOPEN_EXITS) return
  const age = Date.now() - note.ts
  if (age < 0 || age > HANDOFF_FRESH_MS || !isInstallerAtWork(appPath)) return
  // The installer may be about to give up.
  pause(INSTALLER_RECHECK_MS)
  if (!isInstallerAtWork(appPath)) return

  const counted = { ...note, reopens: note.reopens + 1 }
  // Unless this is counted, the person would be sent away again and again.
  if (!writeHandoff(folder, counted)) return
  if (!isPidAlive(note.noticePid)) writeHandoff(folder, { ...counted, noticePid: showUpdatingNotice(needs) })
  exit(0)
}

const blockFor = (ms: number) => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
