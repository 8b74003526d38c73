/** The system gives a dead process's id to another. An id together with a start time names one process for good. */
import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { codeOf } from '../errors'

const PS_TIMEOUT_MS = 2000

/** Also for a process of another user. */
export function isPidAlive(pid: unknown): boolean {
  if (!isPid(pid)) return false
  try {
    process.kill(pid, 0)
  } catch (error) {
    if (codeOf(error) !== 'EPERM') return false
  }
  return !isNoProcess(pid)
}

/**
 * On Linux, threads answer to their ids, too, and in many a container nobody collects the processes that have ended. Either
 * would hold a dead process's locks for good.
 */
function isNoProcess(pid: number): boolean {
  try {
    const status = readFileSync(`/proc/${pid}/status`, 'utf8')
    const [, leader = pid] = /^Tgid:\s*(\d+)/m.exec(status) ?? []
    return /^State:\s*Z/m.test(status) || Number(leader) !== pid
  } catch {
    return false
  }
}

/**
 * When a process started, as a text to compare exactly: every asker gets the same, whatever its time zone and language.
 * Null when there is no such process or the system won't tell.
 */
export const processIdentity = async (pid: unknown): Promise<string | null> =>
  (await startSinceBoot(pid)) ?? utcStartTime(pid)

/** The start time as `ps` prints it here, for programs outside that compare it with their own reading. */
export const localProcessIdentity = (pid: unknown): Promise<string | null> => askProcessList(pid, 'lstart')

/**
 * Whether the id is proved to have gone to another process than the one that started at `identity`. Other programs
 * write that time in the local zone and language, so this form counts too. A system that won't tell proves nothing.
 */
export async function isAnotherProcess(pid: unknown, identity: string): Promise<boolean> {
  const differs = (startTime: string | null) => startTime !== null && startTime !== identity
  return (
    differs(await processIdentity(pid)) &&
    differs(await utcStartTime(pid)) &&
    differs(await localProcessIdentity(pid))
  )
}

/**
 * Linux counts from the computer's start. `ps` reckons the time of day from that, so each change of the clock, such as its
 * correction after a sleep, gives another start time to every process that runs.
 */
async function startSinceBoot(pid: unknown): Promise<string | null> {
  if (!isPid(pid)) return null
  try {
    const [boot, stat] = await Promise.all([
      readFile('/proc/sys/kernel/random/boot_id', 'utf8'),
      readFile(`/proc/${pid}/stat`, 'utf8'),
    ])
    // The program's name stands in brackets, and may have some of its own.
    return `${boot.trim()} ${stat.slice(stat.lastIndexOf(')')).split(' ')[20]}`
  } catch {
    return null
  }
}

const utcStartTime = (pid: unknown) => askProcessList(pid, 'lstart', { TZ: 'UTC', LC_ALL: 'C' })

/** Null when there is no such process or the system won't tell. */
export const processCommandLine = (pid: unknown): Promise<string | null> => askProcessList(pid, 'command')

async function askProcessList(pid: unknown, column: string, env?: NodeJS.ProcessEnv): Promise<string | null> {
  if (!isPid(pid)) return null
  try {
    const { stdout } = await promisify(execFile)('ps', ['-ww', '-p', String(pid), '-o', `${column}=`], {
      env: { ...process.env, ...env },
      timeout: PS_TIMEOUT_MS,
    })
    return stdout.trim() || null
  } catch {
    return null
  }
}

/** 0 and below would ask about whole process groups. */
const isPid = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0
