/** Codex, which reads the prompt from its input and prints one event a line. */
import { isRecord, jsonOf } from '../../base/json/json'
import { withForeignNotes, withoutFolderSettings } from '../../engines/codex/foreignFolder'
import { isAnswer, isRejection } from '../../engines/codex/rejectedModel'
import { type CodexRun, codexArguments, sandboxedCodexWords } from '../isolation/codexRun'
import { memberHelperIntro } from '../story/workStory'
import { codexAnswerText, formatCodexProgress } from './codexProgress'
import { addCodexTurnUsage, type CodexUsage } from './codexUsage'
import { findCodexBinary } from './findProgram'
import { type AgentResult, type LaneContext, type LaneRequest, LONGEST_OUTPUT } from './lane'
import { runLane } from './runLane'
import { createThinkingBuffer } from './thinkingBuffer'

export interface CodexRequest extends LaneRequest {
  codexBin?: string | null
  /** That of the account which the always-on plan chose. */
  env?: NodeJS.ProcessEnv | null
  model: string
  effort: string
  sandbox?: 'read-only' | 'workspace-write'
  bypassSandbox?: boolean
}

export async function spawnCodexAgent(context: LaneContext, request: CodexRequest): Promise<AgentResult> {
  const { model, effort, sandbox = 'workspace-write', bypassSandbox = true } = request
  const command = await findCodexBinary(context, request.codexBin)
  const cwd = request.execCwd || context.root
  const run: CodexRun = { model, effort, sandbox, cwd, tellsEvents: true }
  const foreign = context.isTrusted ? [] : await withoutFolderSettings(cwd)
  const [program, ...args] = bypassSandbox
    ? [command, ...codexArguments(run, ...foreign, '--dangerously-bypass-approvals-and-sandbox')]
    : sandboxedCodexWords(context, command, run, ...foreign)
  const events = createEventReader(context)
  context.onProgress({ kind: 'phase', text: memberHelperIntro('codex', model) })
  const result = await runLane(context, request, {
    engine: 'codex',
    command: program!,
    args,
    recordedCommand: `${command} exec --ephemeral --json -m ${model} -C ${cwd} -`,
    env: request.env,
    input: foreign.length > 0 ? await withForeignNotes(request.prompt, cwd) : request.prompt,
    onStdoutLine: events.read,
    onOversize: events.loseUsage,
  })
  const { answer, usage, isRefused } = events.finish()
  return {
    ...result,
    effort,
    sandbox,
    bypass_sandbox: bypassSandbox,
    modelRejected: isRefused && !result.ok && !result.signal && !result.timed_out,
    output: answer || result.output,
    usage,
    cost_usd: null,
  }
}

function createEventReader({ onProgress }: LaneContext) {
  const thinking = createThinkingBuffer(onProgress)
  let answer = ''
  let usage: CodexUsage | null = null
  let isUsageKnown = true
  let wasRejected = false
  let hasAnswered = false

  return {
    read(line: string): void {
      const event = jsonOf(line)
      if (!isRecord(event)) return
      wasRejected ||= isRejection(event)
      hasAnswered ||= isAnswer(event)
      if (event.type === 'turn.completed' && isUsageKnown) {
        usage = addCodexTurnUsage(usage, event)
        isUsageKnown = usage !== null
      }
      const words = codexAnswerText(event).trim()
      // Keeps the end: the summary comes after all working text.
      if (words) answer = `${answer}${answer && '\n\n'}${words}`.slice(-LONGEST_OUTPUT)

      const progress = formatCodexProgress(event)
      if (progress?.kind === 'thinking') thinking.add(progress.append ?? '')
      else if (progress) {
        thinking.flush()
        onProgress(progress)
      }
    },

    /** A line that was too long to read may have carried a count. */
    loseUsage(): void {
      usage = null
      isUsageKnown = false
    },

    finish() {
      thinking.flush()
      return { answer, usage, isRefused: wasRejected && !hasAnswered }
    },
  }
}
