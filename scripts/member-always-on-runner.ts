/** `member-always-on-runner --member <slug> [--project <path>] [--max-wall <seconds>]`: what a member's launch agent starts. */
import { homedir } from 'node:os'
import { createFileQueue } from '../src/lib/base/files/fileQueue'
import { runBackgroundTick } from '../src/lib/memberRuns/launchAgent/backgroundTick'
import { MEMBER_OPTIONS } from '../src/lib/memberRuns/launchAgent/scriptParts'
import { createTrustedFolders } from '../src/lib/security/folderTrust/trustedFolders'
import { ownScriptCommand, printResult } from './lib/memberAgentScript'
import { runScript } from './lib/runScript'

runScript({ options: MEMBER_OPTIONS, strict: false }, async ({ values, appPath, catchStop }) => {
  const work = runBackgroundTick(values, {
    scriptCommand: ownScriptCommand(appPath),
    isTrusted: createTrustedFolders({ home: homedir(), ...createFileQueue() }).isTrusted,
    stopSignal: catchStop(),
  })
  return (await printResult(work))?.ok ? 0 : 1
})
