/**
 * `member-launch-agent --member <slug> [--project <path>] [--home <folder>] [--install | --uninstall] [--load | --unload]
 * [--print-plist] [--run-at-load] [--interval-minutes <n>] [--max-wall <seconds>]`: the agent that keeps a member working
 * while the application is closed. Without an action it only reports.
 */
import { homedir } from 'node:os'
import { manageMemberAgent } from '../src/lib/memberRuns/launchAgent/manageAgent'
import { MEMBER_OPTIONS } from '../src/lib/memberRuns/launchAgent/scriptParts'
import { ownScriptCommand, printResult } from './lib/memberAgentScript'
import { runScript } from './lib/runScript'

const options = {
  ...MEMBER_OPTIONS,
  home: { type: 'string' },
  'interval-minutes': { type: 'string' },
} as const

runScript({ options, strict: false }, async ({ values, machine, appPath }) => {
  const work = manageMemberAgent(values, {
    home: homedir(),
    env: process.env,
    machine,
    scriptCommand: ownScriptCommand(appPath),
    print: text => process.stdout.write(text),
  })
  return (await printResult(work)) ? 0 : 1
})
