/**
 * Whether Messages can be used on this Mac, and what the person must do if not. Checking the permission to control the
 * application starts `osascript`, so the last success is saved for frequent requests.
 */
import { accessSync, constants } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LocalIMessageStatus, Result } from '../../../types'
import { codeOf } from '../../base/errors'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { finiteNumber, recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { Machine } from '../../base/machine'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import { scriptRefusal } from '../../security/scriptRefusal'

/** Any harmless command would do: every release has windows, while accounts were renamed. */
const IMESSAGE_AUTOMATION_SCRIPT = 'tell application "Messages" to count windows'

export interface LocalIMessageNeeds {
  home: string
  machine: Pick<Machine, 'platform' | 'program'>
  stateFile: string
  queueFileWrite: QueueFileWrite
  runProcessCapture: RunProcessCapture
  now?: () => number
}

export type LocalIMessage = ReturnType<typeof createLocalIMessageStatus>

export function createLocalIMessageStatus(needs: LocalIMessageNeeds) {
  const { home, machine, stateFile, queueFileWrite, runProcessCapture, now = Date.now } = needs
  /** Undefined until the file was read or a check was made; the check counts. */
  let automationGrantedAt: number | undefined

  const loaded = readFile(stateFile, 'utf8').then(
    text => {
      automationGrantedAt ??= Math.max(0, finiteNumber(recordOf(jsonOf(text)).automationGrantedAt) ?? 0)
    },
    // Without the file, no permission is known.
    () => {},
  )

  const runQuickCommand = (program: string, args: string[], timeoutMs: number) =>
    runProcessCapture(machine.program(program), args, { timeoutMs, maxOutput: 4000 })
  const runAppleScript = (script: string, timeoutMs: number) =>
    runQuickCommand('osascript', ['-e', script], timeoutMs)

  function baseChecks(): Pick<LocalIMessageStatus, 'checks' | 'issues'> {
    const macos = machine.platform === 'darwin'
    const database = accessTo(join(home, 'Library/Messages/chat.db'))
    const issues = [
      database === 'denied' && 'Grant Full Disk Access to Nuvro, then check again.',
      database === 'missing' && 'Messages database was not found on this Mac.',
      !macos && 'iMessage local access requires macOS.',
    ].filter(issue => issue !== false)
    const checks = {
      macos,
      chat_db_exists: database !== 'missing',
      chat_db_readable: database === 'readable',
      sqlite3_available: null,
      osascript_available: null,
      messages_automation: null,
    }
    return { checks, issues }
  }

  async function buildLocalIMessageStatus(): Promise<LocalIMessageStatus> {
    const base = baseChecks()
    const [hasSqlite, hasAppleScript] = await Promise.all([
      runQuickCommand('sqlite3', ['--version'], 1500).then(isThere),
      runAppleScript('return "ok"', 1500).then(isThere),
    ])
    const isAllowed = hasAppleScript && (await runAppleScript(IMESSAGE_AUTOMATION_SCRIPT, 4000)).ok
    const issues = [
      ...base.issues,
      !hasSqlite && 'sqlite3 is not available.',
      !hasAppleScript && 'Messages automation is not available.',
      !isAllowed && 'Grant Messages automation permission to Nuvro, then check again.',
    ].filter(issue => issue !== false)
    const connected = issues.length === 0
    await remember(connected ? now() : 0)
    const tools = {
      sqlite3_available: hasSqlite,
      osascript_available: hasAppleScript,
      messages_automation: isAllowed,
    }
    return { connected, checks: { ...base.checks, ...tools }, issues }
  }

  async function remember(grantedAt: number): Promise<void> {
    await loaded
    const isNews = grantedAt > 0 || Boolean(automationGrantedAt)
    automationGrantedAt = grantedAt
    if (isNews) await queueFileWrite(stateFile, JSON.stringify({ automationGrantedAt }))
  }

  return {
    loaded,
    buildLocalIMessageStatus,

    /** Starts no programs. */
    buildFastLocalIMessageStatus(): LocalIMessageStatus {
      const { checks, issues } = baseChecks()
      if (automationGrantedAt && issues.length === 0) {
        const confirmed = { ...checks, messages_automation: true }
        return { connected: true, checks: confirmed, issues, confirmedAt: automationGrantedAt }
      }
      if (issues.length === 0) issues.push('Press Check to confirm Messages access.')
      return { connected: false, checks, issues, deferred: true }
    },

    /** Makes macOS ask the person, and waits for their answer. */
    async triggerIMessagePermission(): Promise<Result<{ status: LocalIMessageStatus }>> {
      const { ok, stderr, error, timedOut } = await runAppleScript(IMESSAGE_AUTOMATION_SCRIPT, 10_000)
      const status = await buildLocalIMessageStatus()
      if (ok) return { ok, status }
      const errorText = scriptRefusal(stderr) || (timedOut ? 'osascript timed out' : error)
      return { ok, status, error: errorText || 'Messages permission prompt was not completed.' }
    },
  }
}

/** A program that was only too slow, as on a busy Mac, isn't missing. */
const isThere = ({ ok, timedOut }: ProcessCapture) => ok || timedOut

function accessTo(path: string): 'readable' | 'denied' | 'missing' {
  try {
    accessSync(path, constants.R_OK)
    return 'readable'
  } catch (error) {
    return ['ENOENT', 'ENOTDIR'].includes(codeOf(error)) ? 'missing' : 'denied'
  }
}
