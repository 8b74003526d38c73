import { delimiter, dirname, isAbsolute, join } from 'node:path'

/** The environment that every started engine, tool and script gets. */
export type AgentPathEnv = () => NodeJS.ProcessEnv

interface AgentPathNeeds {
  home: string
  env: NodeJS.ProcessEnv
  nodeBin?: string
}

/**
 * A window's environment often has a PATH far shorter than the person's shell. The standard install folders are
 * appended, so that programs are found there too while the person's own choice still wins. A relative folder in it, such
 * as `./bin`, is left out: in somebody else's project, that holds their programs.
 */
export function createAgentPathEnv({ home, env, nodeBin = process.execPath }: AgentPathNeeds): AgentPathEnv {
  const installFolders = [
    '/opt/homebrew/bin',
    '/usr/local/bin',
    join(home, '.local/bin'),
    join(home, '.grok/bin'),
    '/usr/bin',
    '/bin',
    '/usr/sbin',
    '/sbin',
    // A version manager such as nvm keeps there what npm has installed.
    dirname(nodeBin),
    // Claude Code's former installer put it there, with an alias that only the person's shell knows.
    join(home, '.claude/local'),
  ]
  return () => {
    const own = (env.PATH ?? '').split(delimiter).filter(isAbsolute)
    return { ...env, PATH: [...new Set([...own, ...installFolders])].join(delimiter) }
  }
}
