import { CLI_MISSING, isCliMissing } from '../../lib/productCli/missingCli'

const LONGEST = 160
const NETWORK =
  /fetch failed|Failed to fetch|ENOTFOUND|\bECONN|EAI_AGAIN|ETIMEDOUT|socket hang up|getaddrinfo/i
const DISK_FULL = /\b(?:ENOSPC|EDQUOT)\b/
/** On a disk that is read-only, Node.js says of a folder to be made that it isn't there. */
const WRITE_REFUSED =
  /\b(?:(?:EACCES|EPERM|EROFS): .*, (?:mkdir|open|rename|link|copyfile)|ENOENT: .*, mkdir)\b/
const READ_REFUSED = /\b(?:EACCES|EPERM): .*, (?:open|scandir|l?stat)\b/
const FILE_LOCKED = /\b(?:EACCES|EPERM): .*, access\b/
const FILE_IN_THE_WAY = /\b(?:EEXIST|ENOTDIR): .*, mkdir '(?:.*[/\\])?([^/\\]+)'/
const STACK_LINE = /^\s+at .*:\d+/m
const NOT_STARTED = /^spawn .* E[A-Z]+$/
const TECHNICAL =
  /^HTTP \d|[{}<>]|\bat .*:\d+|\w*Error\b|\bE[A-Z]{3,}\b|\b(?:undefined|null|stderr|exit code|IPC|JSON at|JSON input|valid JSON)\b/

/** A failure as a sentence for the person: its own words where they are plain, else the fallback. */
export function plainErrorText(failure: unknown, fallback: string): string {
  const text = failureText(failure)
  if (isCliMissing(text)) return CLI_MISSING
  if (NETWORK.test(text)) return 'Could not reach Nuvro. Check your connection and try again.'
  return TECHNICAL.test(text) || text.length > LONGEST || !/^[A-Z]/.test(text) ? fallback : text
}

/** For a file or folder that is to be shown. */
export const openErrorText = (failure: unknown, fallback: string): string =>
  READ_REFUSED.test(failureText(failure))
    ? 'Nuvro may not read this. Change its permissions and try again.'
    : plainErrorText(failure, fallback)

/** For work that writes: a full disk or a closed folder is something that the person can mend. */
export function saveErrorText(failure: unknown, fallback: string): string {
  if (isDiskFull(failure)) return 'The disk is full. Free some space and try again.'
  if (WRITE_REFUSED.test(failureText(failure)))
    return 'Nuvro may not write in that folder. Change its permissions, or choose another one.'
  if (FILE_LOCKED.test(failureText(failure)))
    return 'This file is locked against writing. Change its permissions and try again.'
  const [, name] = FILE_IN_THE_WAY.exec(failureText(failure)) ?? []
  if (name) return `A file is where the folder “${name}” should be. Rename it and try again.`
  return plainErrorText(failure, fallback)
}

/** A tool's refusal is worth its own words, however they are spelt. Its crash is not. */
export function toolErrorText(failure: unknown, fallback: string): string {
  const text = failureText(failure)
  const isCrash =
    !text ||
    [DISK_FULL, WRITE_REFUSED, FILE_LOCKED, FILE_IN_THE_WAY].some(known => known.test(text)) ||
    STACK_LINE.test(text) ||
    NOT_STARTED.test(text)
  return isCrash ? saveErrorText(text, fallback) : text
}

export const isDiskFull = (failure: unknown): boolean => DISK_FULL.test(failureText(failure))

export const failureText = (failure: unknown): string =>
  (typeof failure === 'string' ? failure : failure instanceof Error ? failure.message : '').trim()
