/** Antigravity's program: where it may lie, and how it is run once without a chat. */
import { isAbsolute, join } from 'node:path'
import type { EngineReadiness } from '../../../../types'
import { readinessByPath } from '../../readinessByPath'

export const ANTIGRAVITY_BIN_NAME = 'agy'

export const antigravityBinaryCandidates = (env: NodeJS.ProcessEnv, home: string): string[] => [
  ...[env.TARQUEN_ANTIGRAVITY_BIN || env.TARQUEN_AGY_BIN || ''].filter(isAbsolute),
  join(home, '.local/bin/agy'),
  '/opt/homebrew/bin/agy',
  '/usr/local/bin/agy',
  join(home, '.antigravity/bin/agy'),
]

/** `found` is the program's path, or empty. */
export const antigravityStartupReadinessFromPathScan = (found: string): EngineReadiness =>
  readinessByPath(found, {
    name: 'Antigravity',
    program: ANTIGRAVITY_BIN_NAME,
    advice: 'Install Antigravity and sign in with agy acp --login.',
  })

/** A live proof only shows that it answers, and may change nothing. */
export function antigravitySpawnArgs({ prompt = '', model = '', liveProof = false }): string[] {
  return [
    ...['-p', prompt.startsWith('-') ? `\n${prompt}` : prompt],
    ...(liveProof ? ['--mode', 'plan'] : ['--mode', 'auto', '--dangerously-skip-permissions']),
    ...(model.trim() ? ['--model', model.trim()] : []),
  ]
}
