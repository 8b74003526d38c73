/**
 * A member's hands on the cloud computer of its linked business: four actions through the command-line tool, each
 * logged. The link keeps a member from straying by mistake. It is no barrier: an engine can edit its own profile.
 */
import { spawnSync } from 'node:child_process'
import { resolve } from 'node:path'
import { appendJsonLines } from '../../projects/ownFiles'
import { CLOUD_SLUG, memberCloudLogPath, readMemberCloudLink } from './cloudLink'

const ACTIONS = ['run', 'ls', 'cat', 'status']
const NEEDS_WORDS: Record<string, string> = { run: 'Give a command to run.', cat: 'Give a file path.' }
const OTHER_TARGET = /^--(?:business|workspace|worker|model)\b/
const OUTPUT_CAP_BYTES = 8 * 1024 * 1024
const REFUSED = 2

export interface MemberCloudNeeds {
  nuvroBin: string
  write: (text: string) => void
  fail: (text: string) => void
  timeoutMs?: number
}

/** Answers the exit code. */
export async function runMemberCloud(args: readonly string[], needs: MemberCloudNeeds): Promise<number> {
  const { nuvroBin, write, fail, timeoutMs = 240_000 } = needs
  const { root, member, action, words } = parseCall(args)
  const detail = words.join(' ')
  const refuse = (reason: string) => {
    fail(`${reason}\n`)
    return REFUSED
  }

  if (!CLOUD_SLUG.test(member)) return refuse('Say which member: --member <slug>')
  if (!ACTIONS.includes(action))
    return refuse('Use run, ls, cat or status. Nothing else is allowed on the cloud computer.')
  const link = await readMemberCloudLink(root, member)
  if (!link)
    return refuse(
      `${member} is not linked to a cloud business. Add "cloud: <business-slug>" to its MEMBER.md.`,
    )
  const { business, workspace } = link
  if (words.some(word => OTHER_TARGET.test(word))) return refuse(`${member} is linked to ${business} only.`)
  if (NEEDS_WORDS[action] && !detail.trim()) return refuse(NEEDS_WORDS[action])

  const startedAt = Date.now()
  const target = ['--business', business, ...(workspace ? ['--workspace', workspace] : [])]
  const call = spawnSync(
    nuvroBin,
    ['computer', action, ...(action === 'run' ? [detail] : words), ...target],
    {
      encoding: 'utf8',
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      maxBuffer: OUTPUT_CAP_BYTES,
    },
  )
  const exitCode = call.error ? 1 : (call.status ?? 1)
  const at = new Date(startedAt).toISOString()
  const row = { at, business, action, detail: detail.slice(0, 300), exitCode, ms: Date.now() - startedAt }
  // The call has happened, and its output still tells of it.
  await appendJsonLines(memberCloudLogPath(root, member), [row]).catch(() => {})

  if (call.error) fail(`The cloud computer could not be reached: ${call.error.message}\n`)
  else {
    write(call.stdout)
    fail(call.stderr)
  }
  return exitCode
}

/** Options count only before the action: what follows it belongs to the command on the other side. */
function parseCall(args: readonly string[]) {
  const options = { '--root': '', '--member': '' }
  const rest = [...args]
  while (rest[0] === '--root' || rest[0] === '--member') {
    options[rest[0]] = rest[1] ?? ''
    rest.splice(0, 2)
  }
  const [action = '', ...words] = rest
  return { root: resolve(options['--root']), member: options['--member'], action, words }
}
