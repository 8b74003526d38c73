/** The `qv` program: where it lies, and how it is asked for one turn. */
import { open } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { QvChatStartPayload } from '../../../types'
import { listOf, textOf } from '../../base/json/fields'
import { firstExistingFileAsync } from '../../base/process/findExecutable'

const LANES = ['fast', 'pro', 'max', 'rapid', 'alpha', 'neon', 'writer-1', 'flow']

export type QvTurnOptions = Omit<QvChatStartPayload, 'requestId' | 'threadId' | 'message' | 'cwd'> & {
  prompt: string
}

export interface QvPlaces {
  env: NodeJS.ProcessEnv
  appFolder: string
}

/** Empty when it lies in none of its places. */
export const memberQvBinAsync = ({ env, appFolder }: QvPlaces): Promise<string> =>
  firstExistingFileAsync([
    ...(env.TARQUEN_QV_BIN ? [env.TARQUEN_QV_BIN] : []),
    ...['nuvro-orb-cli', 'nuvro-cli'].map(cli => join(appFolder, 'resources/bin', cli, 'qv')),
    ...['nuvro-orb', 'nuvro'].map(name => join(appFolder, 'node_modules', name, 'qv')),
    '/opt/homebrew/bin/qv',
    '/usr/local/bin/qv',
  ])

export function buildQvStreamArgs(turn: QvTurnOptions): string[] {
  const { prompt, route, resumeSessionId } = turn
  const model = textOf(turn.model)
  const lane = textOf(turn.lane).toLowerCase()
  const maxTurns = Number(turn.maxTurns)
  const tools = listOf(turn.allowedTools)
  const resume = resumeSessionId ? ['--resume', resumeSessionId] : []
  return [
    ...(model.includes(':') ? ['--model', model] : [`--${LANES.includes(lane) ? lane : 'pro'}`]),
    ...(route === 'local' || route === 'cloud' ? [`--${route}`] : []),
    ...(turn.planMode ? ['--plan'] : []),
    ...(turn.bypassPermissions ? ['--dangerously-skip-permissions'] : []),
    ...(turn.continueSession ? ['--continue'] : resume),
    ...(Number.isInteger(maxTurns) && maxTurns > 0 ? ['--max-turns', String(maxTurns)] : []),
    ...(tools.length > 0 ? ['--allowedTools', tools.join(',')] : []),
    ...['--print', '--output-format', 'stream-json'],
    // Words that begin with a dash would be read as an option.
    prompt.startsWith('-') ? `\n${prompt}` : prompt,
  ]
}

/** A script runs on the application's own executable: the person need not have a runtime for it. */
export async function qvLaunch(program: string) {
  return (await isScript(program))
    ? { command: process.execPath, args: [program], env: { ELECTRON_RUN_AS_NODE: '1' } }
    : { command: program, args: [], env: {} }
}

async function isScript(program: string): Promise<boolean> {
  if (/\.[cm]?js$/i.test(program)) return true
  return isAbsolute(program) && /^#!.*\bnode\b/.test(await headOf(program).catch(() => ''))
}

async function headOf(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(120))
    return buffer.toString('utf8', 0, bytesRead)
  } finally {
    await file.close()
  }
}
