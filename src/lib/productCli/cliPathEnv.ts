import { delimiter, join } from 'node:path'
import { runsOnWindows } from '../base/machine'

export type CliPathEnv = (base?: NodeJS.ProcessEnv) => NodeJS.ProcessEnv

/**
 * The environment of the product's command-line tool. Other programs get theirs from `process/agentPathEnv`, where the
 * inherited PATH comes first; here the person's own folders do.
 */
export function createCliPathEnv({ home, env }: { home: string; env: NodeJS.ProcessEnv }): CliPathEnv {
  const variable = runsOnWindows ? 'Path' : 'PATH'
  const first = [join(home, '.local/bin'), join(home, 'bin'), '/opt/homebrew/bin', '/usr/local/bin']
  return (base = env) => {
    const inherited = (base[variable] ?? '').split(delimiter).filter(Boolean)
    const missing = first.filter(folder => !inherited.includes(folder))
    return { ...base, [variable]: [...missing, ...inherited].join(delimiter) }
  }
}
