/** One run of a coding engine on this Mac for the deep lane, and the decision in a reply. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import { type Fields, listOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import type { Children } from '../children'
import type { DeepSettings } from './deepSettings'

const DEEP_SPEAK_MAX_CHARS = 600
const LONG_RUN = { timeoutMs: 180_000, isTied: true }

export interface DeepCall {
  program: string
  settings: DeepSettings
  prompt: string
  /** Where Codex works. */
  cwd: string
  runCapture: Children['runCapture']
}

export async function runDeepEngineCall({
  program,
  settings,
  prompt,
  cwd,
  runCapture,
}: DeepCall): Promise<string> {
  const { engine, model, effort } = settings
  if (engine !== 'codex') {
    const once = ['-p', prompt, '--output-format', 'text', '--no-session-persistence', ...OWN_SETTINGS_ONLY]
    return (await runCapture(program, [...once, '--model', model, '--effort', effort], LONG_RUN)).trim()
  }
  const file = join(cwd, `.night-deep-${process.pid}-${Date.now()}.txt`)
  const args = [
    ...['exec', '--ephemeral', '--skip-git-repo-check', '-s', 'read-only'],
    ...['-m', model, '-c', `model_reasoning_effort="${effort}"`, '-o', file, '-'],
  ]
  try {
    const printed = await runCapture(program, args, { ...LONG_RUN, cwd, input: prompt })
    return (await readTextOrEmpty(file)).trim() || printed.trim()
  } finally {
    await rm(file, { force: true })
  }
}

export interface DeepDecision {
  speak: string
  music: Fields | null
  ideas: unknown[]
  jobs: unknown[]
}

/** Text or a fence around the JSON object is ignored. Without an object, nothing is decided. */
export function parseDeepOutput(reply: string): DeepDecision {
  const { speak, music, ideas, jobs } = recordOf(
    jsonOf(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1)),
  )
  return {
    speak: trimmedTextOf(speak).slice(0, DEEP_SPEAK_MAX_CHARS),
    music: isRecord(music) ? music : null,
    ideas: listOf(ideas),
    jobs: listOf(jobs),
  }
}
