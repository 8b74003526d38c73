/**
 * Remembers the team hub's loop that was left running, so that it comes back with the application. There is at most
 * one for the whole user.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { tarquenDir } from '../application/dataFolder'
import { readTextOrEmpty } from '../base/files/fileProbes'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import { isRecord, jsonOf } from '../base/json/json'

export interface RunningLoop {
  on: true
  projectPath: string
  mode: 'infinity' | 'minutes'
  /** Null for an endless loop. */
  minutes: number | null
  intervalMinutes: number
  /** Only loops that act are remembered. */
  execute: true
  pid: number
  /** ISO times. */
  startedAt: string
  resumedAt?: string
  /** Who has started it, as `accountOwner` names them. */
  enabledBy?: string
}

export interface StoppedLoop {
  on: false
  updatedAt: string
  reason?: 'not-execute' | 'stopped-by-user' | 'duration-complete' | (string & {})
  projectPath?: string
}

export type TarquenLoopState = RunningLoop | StoppedLoop

export interface LoopStateNeeds {
  home: string
  queueFileOperation: QueueFileOperation
  now?: () => number
}

export const loopStatePath = (home: string): string => join(tarquenDir(home), 'loop-state.json')

export function createLoopState({ home, queueFileOperation, now = Date.now }: LoopStateNeeds) {
  const file = loopStatePath(home)
  const write = (state: TarquenLoopState) => writeFileAtomic(file, JSON.stringify(state, null, 2))
  return {
    /** Null when no state can be read: then no loop comes back. */
    async readTarquenLoopState(): Promise<TarquenLoopState | null> {
      const state = jsonOf(await readTextOrEmpty(file))
      return isRecord(state) ? (state as unknown as TarquenLoopState) : null
    },

    /** Settles when the disk has it; never fails. */
    writeTarquenLoopState: (state: TarquenLoopState): Promise<void> =>
      queueFileOperation(file, () => write(state)),

    /** If a full disk refuses the write, the file goes: it would bring back a loop that was stopped. */
    clearTarquenLoopState: (why: Partial<StoppedLoop> = {}): Promise<void> =>
      queueFileOperation(file, () =>
        write({ on: false, updatedAt: new Date(now()).toISOString(), ...why }).catch(() => rm(file)),
      ),
  }
}
