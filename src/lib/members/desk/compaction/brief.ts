/** Has an engine on this computer write down what a room must remember of the messages that leave it. It gets no tools. */
import { isAbsolute } from 'node:path'
import type { Message, Thread } from '../../../../types'
import { firstText, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import type { RunProcessCapture } from '../../../base/process/runProcessCapture'
import { ONE_RECORD } from '../../../engines/claude/claudeArguments'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import { withoutFolderSettings } from '../../../engines/codex/foreignFolder'
import type { EngineForOneRun } from '../../../engines/engines'
import type { FolderTrust } from '../../../security/folderTrust/folderTrust'
import { messageText } from '../messageText'

const WORD_LIMIT = 800

export interface BriefNeeds {
  engines: Record<'claude' | 'codex', EngineForOneRun>
  findExecutableOnPathAsync: (name: string) => Promise<string>
  runProcessCapture: RunProcessCapture
  /** Codex has git look at the folder before it answers. */
  gitEnv: FolderTrust['gitEnv']
}

/** Empty when there is no engine or no answer. */
export type WriteBrief = (thread: Thread, head: Message[], cwd?: string) => Promise<string>

export function createBriefWriter({
  engines,
  findExecutableOnPathAsync,
  runProcessCapture,
  gitEnv,
}: BriefNeeds): WriteBrief {
  async function programOf(engine: keyof typeof engines): Promise<string> {
    const found = await engines[engine].find().catch(() => engine)
    return isAbsolute(found) ? found : findExecutableOnPathAsync(found)
  }

  return async (thread, head, cwd) => {
    const [claudeBin, codexBin] = await Promise.all([programOf('claude'), programOf('codex')])
    const spec = resolveCompactionSpec(thread, { claudeBin, codexBin })
    if (!spec) return ''
    const ownOnly = spec.engine === 'codex' && cwd ? await withoutFolderSettings(cwd) : []
    const run = await runProcessCapture(spec.bin, [...spec.args, ...ownOnly], {
      cwd,
      env: { ...(await engines[spec.engine].env()), ...(cwd && (await gitEnv(cwd))) },
      input: memberThreadCompactionPrompt(thread, head),
      timeoutMs: 90_000,
      forceKillAfterMs: 5000,
      maxOutput: 120_000,
    })
    return run.ok ? parseCompactionBrief(run.stdout) : ''
  }
}

/** The room's own engine where it is installed, else the other one. */
function resolveCompactionSpec(
  thread: Thread,
  { claudeBin, codexBin }: { claudeBin: string; codexBin: string },
) {
  const fromRoom = (...names: string[]) =>
    (firstText(recordOf(thread), names) || firstText(recordOf(thread.nuvroContext), names)).trim()
  const wantsCodex = /codex|openai/i.test(fromRoom('backend', 'engine'))
  const modelArgs = (own: string | undefined, isWanted: boolean) => {
    const model = trimmedTextOf(own) || (isWanted ? fromRoom('model') : '')
    return model ? ['--model', model] : []
  }

  if (codexBin && (wantsCodex || !claudeBin)) {
    const args = [
      ...['exec', '--sandbox', 'read-only', '--ephemeral', ...modelArgs(thread.codexModel, wantsCodex)],
      ...['-c', 'model_reasoning_effort=low', '--skip-git-repo-check', '-'],
    ]
    return { engine: 'codex' as const, bin: codexBin, args }
  }
  const args = [
    ...['-p', ...modelArgs(thread.claudeModel, !wantsCodex), ...ONE_RECORD],
    ...['--no-session-persistence', '--tools', '', '--permission-mode', 'plan'],
    ...OWN_SETTINGS_ONLY,
  ]
  return claudeBin ? { engine: 'claude' as const, bin: claudeBin, args } : null
}

const memberThreadCompactionPrompt = ({ nuvroContext }: Thread, head: Message[]): string =>
  [
    'Create a dense standing memory for one durable team-member chat.',
    `Return only the brief, under ${WORD_LIMIT} words.`,
    'Preserve: who this member is, decisions made, open commitments, current state, and facts worth keeping.',
    'Merge the existing standing memory with the older messages. Remove repetition and raw log noise.',
    '',
    'Existing standing memory:',
    nuvroContext?.compressedBrief?.trim() || '(none)',
    '',
    'Older messages to compress:',
    JSON.stringify(plainCompactionMessages(head)),
  ].join('\n')

const plainCompactionMessages = (messages: Message[]) =>
  messages.map(message => ({
    role: message.role || 'unknown',
    status: message.statusLabel?.trim() || undefined,
    text: messageText(message),
  }))

/** Claude answers in JSON, Codex in plain text. */
function parseCompactionBrief(output: string): string {
  const json = jsonOf(output)
  const { result, is_error } = recordOf(json)
  // The words of a failure must not take the place of the room's memory.
  if (is_error === true) return ''
  const brief = json === undefined ? output : textOf(result)
  return brief.split(/\s+/).filter(Boolean).slice(0, WORD_LIMIT).join(' ')
}
