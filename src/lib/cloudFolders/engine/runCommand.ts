/** A shell command in a synced folder, on either side. Returns its exit code. */
import { randomBytes } from 'node:crypto'
import { StringDecoder } from 'node:string_decoder'
import { setTimeout as wait } from 'node:timers/promises'
import { type Refusal, refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { spawnTied } from '../../base/process/tiedChild'
import { REMOTE } from './names'
import type { Workspace } from './remote/workspace'

const QUIET_POLL_MS = 1500

export interface CommandOptions {
  command: string
  onOutput?: (text: string) => void
  /** The longest time to wait for a command on the cloud computer. */
  maxSeconds?: number
}

export function runHere(root: string, env: NodeJS.ProcessEnv, { command, onOutput }: CommandOptions) {
  return new Promise<number>(resolve => {
    const { child } = spawnTied('/bin/bash', ['-lc', command], {
      cwd: root,
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    for (const stream of [child.stdout, child.stderr])
      stream?.setEncoding('utf8').on('data', text => onOutput?.(text))
    child.on('error', () => resolve(127)).on('close', code => resolve(code ?? 1))
  })
}

export async function runThere(
  workspace: Workspace,
  folderId: string,
  remoteDir: string,
  { command, onOutput, maxSeconds = 3600 }: CommandOptions,
): Promise<number | Refusal> {
  const runId = `r${Date.now().toString(36)}${randomBytes(3).toString('hex')}`
  try {
    // Sent as plain text, so that the cloud computer's own safety check can read it.
    await workspace.helper('run', [folderId, runId, remoteDir, command], 30)
  } catch (error) {
    return refuse(messageOf(error).slice(0, 400))
  }

  // A poll may end in the middle of a character.
  const decoder = new StringDecoder()
  const deadline = Date.now() + maxSeconds * 1000
  for (let offset = 0; ; ) {
    await workspace.helper('tail', [folderId, runId, offset], 30)
    const poll: { data: string; next: number; code: number | null } = JSON.parse(
      await workspace.getText(`${REMOTE}/${folderId}/runs/${runId}.poll.json`),
    )
    const exitCode = poll.data ? null : poll.code
    const text = exitCode === null ? decoder.write(Buffer.from(poll.data, 'base64')) : decoder.end()
    if (text) onOutput?.(text)
    if (exitCode !== null) return exitCode
    if (Date.now() > deadline)
      return refuse(`Still running after ${maxSeconds} seconds. It keeps going on the cloud computer.`)
    offset = poll.next
    if (!poll.data) await wait(QUIET_POLL_MS)
  }
}
