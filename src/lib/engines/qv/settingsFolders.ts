import { join } from 'node:path'
import { canonicalDir } from './stateFolder'

/** Where a person keeps rules and commands for Claude Code and `qv`: for all projects first, then for this one. */
export async function settingsFolders(cwd: string, homeDir: string) {
  const levels = { user: homeDir, project: await canonicalDir(cwd) }
  return Object.entries(levels).flatMap(([level, base]) =>
    ['claude', 'nuvro'].map(tool => ({ source: `${level}:${tool}`, folder: join(base, `.${tool}`) })),
  )
}
