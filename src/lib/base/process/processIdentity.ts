/** The system gives a dead process's id to another. An id together with a start time names one process for good. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { codeOf } from '../errors'

const PS_TIMEOUT_MS = 2000

/** Also for a process of another user. */
export function isPidAlive(pid: unknown): boolean {
  if (!isPid(pid)) return false
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return codeOf(error) === 'EPERM'
  }
}

/**
 * A process's start time, as a text to compare exactly: every asker gets the same, whatever its time zone and language.
 * Null when there is no such process or the system won't tell.
 */
export async function processIdentity(pid: unknown): Promise<string | null> {
  if (!isPid(pid)) return null
  try {
    const { stdout } = await promisify(execFile)('ps', ['-p', String(pid), '-o', 'lstart='], {
      env: { ...process.env, TZ: 'UTC', LC_ALL: 'C' },
      timeout: PS_TIMEOUT_MS,
    })
    return stdout.trim() || null
  } catch {
    return null
  }
}

/** 0 and below would ask about whole process groups. */
const isPid = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0
