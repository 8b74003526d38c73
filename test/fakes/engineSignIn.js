/**
 * The sign-in of the stand-ins for Claude Code and Codex. A profile that the application has made is signed out until its
 * login has run. FAKE_SIGN_IN says what the person does: "declines", "is away", or else they finish after a moment.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

const { CLAUDE_CONFIG_DIR, CODEX_HOME, FAKE_SIGN_IN } = process.env
const folder = [CLAUDE_CONFIG_DIR, CODEX_HOME].find(path => path?.includes('-accounts'))
const mark = folder && join(folder, 'signed-in')

/** Without a folder, the profile is a test's and needs no login. */
export const isSignedIn = () => !folder || !existsSync(folder) || existsSync(mark)

export async function signIn(instructions) {
  if (FAKE_SIGN_IN === 'declines') {
    console.error('Access denied\r\nat the second step')
    process.exit(1)
  }
  console.log(instructions)
  await pause(FAKE_SIGN_IN === 'is away' ? 600_000 : 2000)
  if (mark) writeFileSync(mark, '')
  console.log('Signed in.')
}
