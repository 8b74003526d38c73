/** The frame of the two scripts around a member's launch agent. Each ends with one line of JSON. */
import { homedir } from 'node:os'
import { messageOf } from '../../src/lib/base/errors'
import type { Fields } from '../../src/lib/base/json/fields'
import { createAgentPathEnv } from '../../src/lib/base/process/agentPathEnv'
import { createScriptCommand } from '../../src/lib/base/process/scriptLauncher'

export const ownScriptCommand = (appPath: string) =>
  createScriptCommand(appPath, createAgentPathEnv({ home: homedir(), env: process.env })).scriptCommand

/** Prints the result on standard output, or the failure on standard error. Null after a failure. */
export async function printResult(work: Promise<Fields>): Promise<Fields | null> {
  try {
    const result = await work
    console.log(JSON.stringify(result))
    return result
  } catch (error) {
    console.error(JSON.stringify({ ok: false, error: messageOf(error) }))
    return null
  }
}
