/** Grok's program: where it may lie, and how it is asked. */
import { isAbsolute, join } from 'node:path'
import type { EngineReadiness } from '../../../types'
import { readinessByPath } from '../readinessByPath'

export const GROK_BIN_NAME = 'grok'
export const DEFAULT_GROK_MODEL = 'grok-4.6'

export const grokBinaryCandidates = (env: NodeJS.ProcessEnv, home: string): string[] => [
  ...[env.TARQUEN_GROK_BIN ?? ''].filter(isAbsolute),
  join(home, '.grok/bin/grok'),
  '/opt/homebrew/bin/grok',
  '/usr/local/bin/grok',
  join(home, '.local/bin/grok'),
]

/** `found` is the program's path, or empty. */
export const grokStartupReadinessFromPathScan = (found: string): EngineReadiness =>
  readinessByPath(found, {
    name: 'Grok',
    program: GROK_BIN_NAME,
    advice: 'Install the Grok CLI and sign in with grok login.',
  })

/** A line break keeps a prompt that begins with a hyphen from being read as an option. */
export const grokSpawnArgs = (prompt: string, model = ''): string[] => [
  '--always-approve',
  ...(model.trim() ? ['-m', model.trim()] : []),
  ...['-p', prompt.startsWith('-') ? `\n${prompt}` : prompt],
]
