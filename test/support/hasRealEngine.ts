import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The application would find it, so no test can play a computer without engines. */
export const hasRealEngine = [
  '/opt/homebrew/bin',
  '/usr/local/bin',
  ...process.env.PATH!.split(delimiter),
].some(folder => ['claude', 'codex'].some(name => existsSync(join(folder, name))))
