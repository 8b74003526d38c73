/** Offers a tick's event to the feed tool, which few have installed. It never fails the tick. */
import { execFile } from 'node:child_process'
import { messageOf } from '../../base/errors'
import { truncate } from '../../base/text/plainText'
import type { MemberFeedEvent } from './feedEvent'
import type { OperatePayload } from './payload'

const SCHEMA = 'nuvro.member_operate.external_tuskel_post.v1'
const DEFAULT_TIMEOUT_MS = 5000
const LONGEST_OUTPUT = 1200

/** The first that fits wins. */
const REASONS: [sign: RegExp, reason: string][] = [
  [/ETIMEDOUT|timed out/i, 'timeout'],
  [/connection refused|Errno 61|failed to connect|server health.*unreachable/i, 'server_unreachable'],
  [/No such file or directory|ENOENT|not found/i, 'cli_missing'],
]

interface PostPlace {
  root: string
  env: NodeJS.ProcessEnv
}

interface PostRun {
  status: number | null
  signal: string | null
  timed_out: boolean
  error: string | null
  stdout: string
  stderr: string
}

export async function postExternalTuskelMemberEvent(
  place: PostPlace,
  { member, kind, content }: MemberFeedEvent,
  { mode }: OperatePayload,
) {
  const { env } = place
  const channel = env.MEMBER_OPERATE_TUSKEL_CHANNEL || env.TUSKEL_CHANNEL || 'team-loop'
  if (mode !== 'execute' || env.MEMBER_OPERATE_TUSKEL_POST === '0')
    return { schema: SCHEMA, attempted: false, reason: mode === 'execute' ? 'disabled' : 'dry_run', channel }

  const program = env.MEMBER_OPERATE_TUSKEL_BIN || env.TUSKEL_BIN || 'tuskel'
  const task_key = `member:${member}`
  const argsFor = (words: string) => ['post', channel, words, '--kind', kind, '--task-key', task_key]
  const started_at = new Date().toISOString()
  const run = await runPost(place, program, argsFor(content))
  const ok = run.status === 0 && !run.error
  return {
    schema: SCHEMA,
    attempted: true,
    ok,
    reason: ok ? null : externalTuskelPostReason(run),
    channel,
    kind,
    task_key,
    command: [program, ...argsFor('<content>')].join(' '),
    ...run,
    stdout: truncate(run.stdout, LONGEST_OUTPUT),
    stderr: truncate(run.stderr, LONGEST_OUTPUT),
    started_at,
    finished_at: new Date().toISOString(),
  }
}

function externalTuskelPostReason({ error, stderr, stdout, status }: PostRun): string | null {
  const words = [error, stderr, stdout].join('\n')
  return REASONS.find(([sign]) => sign.test(words))?.[1] ?? (status ? `exit_${status}` : null)
}

function runPost({ root, env }: PostPlace, program: string, args: string[]): Promise<PostRun> {
  const asked = Math.round(Number(env.MEMBER_OPERATE_TUSKEL_POST_TIMEOUT_MS))
  const timeout = asked > 0 ? asked : DEFAULT_TIMEOUT_MS
  return new Promise<PostRun>(resolve => {
    const limits = { timeout, killSignal: 'SIGKILL', maxBuffer: 2 ** 20 } as const
    const child = execFile(program, args, { cwd: root, env, ...limits }, (failure, stdout, stderr) => {
      const code = failure ? failure.code : 0
      const timed_out = failure?.killed === true
      const startError = typeof code === 'string' ? messageOf(failure) : null
      resolve({
        status: typeof code === 'number' ? code : null,
        signal: failure?.signal ?? null,
        timed_out,
        error: timed_out ? `${program} timed out after ${timeout}ms` : startError,
        stdout,
        stderr,
      })
    })
    // It may end without reading its input.
    child.stdin?.on('error', () => {}).end()
  }).catch(error => {
    return { status: null, signal: null, timed_out: false, error: messageOf(error), stdout: '', stderr: '' }
  })
}
