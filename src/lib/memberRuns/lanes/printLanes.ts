/** The engines that take the prompt as an argument and print plain text. */
import { antigravitySpawnArgs } from '../../engines/acp/antigravity/antigravityProgram'
import { folderArguments, readForeignFolder } from '../../engines/claude/foreignFolder'
import { grokSpawnArgs } from '../../engines/grok/grokProgram'
import { bringsSettings } from '../../security/folderTrust/folderWishes'
import { memberHelperIntro } from '../story/workStory'
import { findAntigravityBinary, findGrokBinary } from './findProgram'
import type { AgentResult, LaneContext, LaneRequest } from './lane'
import { PROMPT_MARK, runLane, tellAnswer } from './runLane'
import { createThinkingBuffer, tellThinking } from './thinkingBuffer'

export interface ClaudeRequest extends LaneRequest {
  claudeBin?: string | null
  permissionMode: string
}

export interface AntigravityRequest extends LaneRequest {
  agyBin?: string | null
  liveProof?: boolean
}

export interface GrokRequest extends LaneRequest {
  grokBin?: string | null
}

interface PrintLane {
  engine: AgentResult['engine']
  command: string
  argsFor(prompt: string): string[]
  /** Its lines are gathered instead of being told one by one. */
  isGathered?: boolean
}

export async function spawnClaudeAgent(context: LaneContext, request: ClaudeRequest) {
  const foreign = context.isTrusted ? null : await readForeignFolder(request.execCwd || context.root)
  const options = ['--permission-mode', request.permissionMode, ...modelOption(request)]
  return runPrintLane(context, request, {
    engine: 'claude',
    command: request.claudeBin || context.env.TARQUEN_CLAUDE_BIN || 'claude',
    argsFor: prompt => ['-p', prompt, ...options, ...folderArguments(foreign)],
    isGathered: true,
  })
}

/** Told that it may trust a folder, Cursor also runs what came with it. Else it refuses, and says so. */
export async function spawnCursorAgent(context: LaneContext, request: LaneRequest) {
  const { isTrusted, root } = context
  const mayTrust = isTrusted || !(await bringsSettings(request.execCwd || root, ['Cursor']))
  return runPrintLane(context, request, {
    engine: 'cursor',
    command: 'cursor-agent',
    argsFor: prompt => [...(mayTrust ? ['--trust'] : []), ...modelOption(request), '-p', prompt],
  })
}

export const spawnAntigravityAgent = async (context: LaneContext, request: AntigravityRequest) =>
  runPrintLane(context, request, {
    engine: 'antigravity',
    command: await findAntigravityBinary(context, request.agyBin),
    argsFor: prompt =>
      antigravitySpawnArgs({ prompt, model: request.model ?? '', liveProof: request.liveProof }),
  })

export const spawnGrokAgent = async (context: LaneContext, request: GrokRequest) =>
  runPrintLane(context, request, {
    engine: 'grok',
    command: await findGrokBinary(context, request.grokBin),
    argsFor: prompt => grokSpawnArgs(prompt, request.model ?? ''),
  })

export async function runPrintLane(
  context: LaneContext,
  request: LaneRequest,
  { engine, command, argsFor, isGathered }: PrintLane,
): Promise<AgentResult> {
  const { onProgress } = context
  const thinking = createThinkingBuffer(onProgress)
  onProgress({ kind: 'phase', text: memberHelperIntro(engine, request.model) })
  const result = await runLane(context, request, {
    engine,
    command,
    // A line break keeps words that begin with a hyphen from being read as an option.
    args: argsFor(request.prompt.replace(/^-/, '\n-')),
    recordedCommand: [command, ...argsFor(PROMPT_MARK)].join(' '),
    onStdoutLine(line) {
      if (!isGathered) tellThinking(onProgress, line)
      else if (line.trim()) thinking.add(`${line.trim()}\n`)
    },
  })
  thinking.flush()
  tellAnswer(context, result.output)
  return result
}

const modelOption = ({ model }: LaneRequest): string[] => (model ? ['--model', model] : [])
