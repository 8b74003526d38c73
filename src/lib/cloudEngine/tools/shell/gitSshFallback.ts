/**
 * Some networks drop SSH on port 22 without a word, and ssh waits for ever: a push would run out of time with nothing
 * pushed. Such commands get an ssh that tries the port first. A choice that the person has made always wins.
 */
import type { Git } from '../../../base/process/git'
import { shellQuote } from '../../../base/text/shellQuote'

const SSH_HOST = 'github.com'
const PORT_443_HOST = 'ssh.github.com'
const CONNECT_TIMEOUT_S = 10
const PROBE = '/usr/bin/nc'

export const isGitNetworkCommand = (command: string): boolean =>
  /\bgit\b[^;&|\r\n]*[ \t](?:push|fetch|pull|clone|ls-remote)\b/.test(command)

/** Variables to add to the command's environment, or null. */
export async function gitSshFallbackEnv(
  command: string,
  cwd: string,
  env: NodeJS.ProcessEnv,
  { runGit, probe }: Pick<Git, 'runGit'> & { probe?: string },
): Promise<Record<string, string> | null> {
  if (!isGitNetworkCommand(command) || /GIT_SSH|sshCommand/.test(command)) return null
  if (env.GIT_SSH_COMMAND || env.GIT_SSH) return null
  const { stdout: chosen } = await runGit(cwd, ['config', '--get', 'core.sshCommand'], { timeoutMs: 3000 })
  return chosen ? null : { GIT_SSH_COMMAND: gitSshFallbackCommand(probe), GIT_SSH_VARIANT: 'ssh' }
}

/** One line of shell, to which git adds ssh's arguments. */
export function gitSshFallbackCommand(probe = PROBE): string {
  const ssh = `exec ssh -o ConnectTimeout=${CONNECT_TIMEOUT_S}`
  const nc = shellQuote(probe)
  return [
    `nuvro_git_ssh() { for a in "$@"; do case "$a" in ${SSH_HOST}|*@${SSH_HOST})`,
    `if [ -x ${nc} ] && ! ${nc} -z -G 4 ${SSH_HOST} 22 </dev/null >/dev/null 2>&1; then`,
    `echo "${SSH_HOST}: port 22 did not answer, using port 443" >&2;`,
    `${ssh} -o HostName=${PORT_443_HOST} -o Port=443 -o HostKeyAlias=${SSH_HOST} "$@"; fi; break;;`,
    `esac; done; ${ssh} "$@"; }; nuvro_git_ssh`,
  ].join(' ')
}
