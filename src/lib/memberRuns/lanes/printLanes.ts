/** The engines that take the prompt as an argument and print plain text. */
import { antigravitySpawnArgs } from '../../engines/acp/antigravity/antigravityProgram'
import { grokSpawnArgs } from '../../engines/grok/grokProgram'
import { bringsSettings } from '../../security/folderTrust/folderWishes'
import { memberHelperIntro } from '../story/workStory'
import { findAntigravityBinary, findGrokBinary } from './findProgram'
import type { AgentResult, LaneContext, LaneRequest } from './lane'
import { asArgument, modelOption, PROMPT_MARK, runLane, tellAnswer } from './runLane'
import { tellThinking } from './thinkingBuffer'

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
  { engine, command, argsFor }: PrintLane,
): Promise<AgentResult> {
  const { onProgress } = context
  onProgress({ kind: 'phase', text: memberHelperIntro(engine, request.model) })
  const result = await runLane(context, request, {
    engine,
    command,
    args: argsFor(asArgument(request.prompt)),
    recordedCommand: [command, ...argsFor(PROMPT_MARK)].join(' '),
    onStdoutLine: line => tellThinking(onProgress, line),
  })
  tellAnswer(context, result.output)
  return result
}
