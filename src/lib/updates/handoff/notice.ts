/** The notice on a Mac during an update: a system dialog, which outlives the application. */
import { execFile, spawn } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Machine } from '../../base/machine'
import { sendSignal } from '../../base/process/sendSignal'

const NOTICE_TITLE = 'Updating Nuvro'
const NOTICE_BODY = 'It reopens by itself in about a minute.'
const NOTICE_SECONDS = 240
const LOOK_UP_TIMEOUT_MS = 3000

const DIALOG =
  'display dialog (item 2 of argv) with title (item 1 of argv) buttons {"OK"} default button "OK" giving up after (item 3 of argv as integer)'
const SCRIPT = `on run argv
  try
    ${DIALOG} with icon (POSIX file (item 4 of argv) as alias)
  on error
    ${DIALOG}
  end try
end run`

export interface NoticeNeeds {
  machine: Machine
  env: NodeJS.ProcessEnv
  appPath: string
}

/** Returns its process id; null if there is no notice. */
export function showUpdatingNotice({ machine, env, appPath }: NoticeNeeds): number | null {
  if (machine.platform !== 'darwin') return null
  const args = [
    '-e',
    SCRIPT,
    NOTICE_TITLE,
    NOTICE_BODY,
    String(NOTICE_SECONDS),
    join(appPath, 'build/icon.icns'),
  ]
  try {
    const notice = spawn(machine.program('/usr/bin/osascript'), args, {
      detached: true,
      stdio: 'ignore',
      env: { PATH: '/usr/bin:/bin', HOME: env.HOME ?? '', LANG: env.LANG || 'en_US.UTF-8' },
    })
    // The update continues without the notice.
    notice.on('error', () => {}).unref()
    return notice.pid ?? null
  } catch {
    return null
  }
}

/** Another program may have the id by now, and is left alone. */
export const closeUpdatingNotice = async (pid: number | null, machine: Machine): Promise<boolean> =>
  pid !== null && (await isOurNotice(pid, machine)) && sendSignal(pid, 'SIGTERM')

async function isOurNotice(pid: number, machine: Machine): Promise<boolean> {
  if (!Number.isInteger(pid) || pid <= 1) return false
  return promisify(execFile)(machine.program('/bin/ps'), ['-ww', '-p', String(pid), '-o', 'command='], {
    timeout: LOOK_UP_TIMEOUT_MS,
  }).then(
    ({ stdout }) => stdout.includes('osascript') && stdout.includes(NOTICE_TITLE),
    () => false,
  )
}
