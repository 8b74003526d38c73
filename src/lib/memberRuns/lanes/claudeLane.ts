/** Claude Code, which keeps to a budget and tells what it cost. Its output is one record, at the end. */
import { type Fields, finiteNumber, listOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { truncate } from '../../base/text/plainText'
import { ONE_RECORD } from '../../engines/claude/claudeArguments'
import { folderArguments, readForeignFolder } from '../../engines/claude/foreignFolder'
import { budgetStop } from '../receipt/tickReceipt'
import { memberHelperIntro } from '../story/workStory'
import { type AgentResult, type LaneContext, type LaneRequest, LONGEST_OUTPUT } from './lane'
import { asArgument, modelOption, PROMPT_MARK, runLane, tellAnswer } from './runLane'

export interface ClaudeRequest extends LaneRequest {
  claudeBin?: string | null
  permissionMode: string
}

export async function spawnClaudeAgent(context: LaneContext, request: ClaudeRequest): Promise<AgentResult> {
  const { prompt, model, budgetUsd, permissionMode } = request
  const command = request.claudeBin || context.env.TARQUEN_CLAUDE_BIN || 'claude'
  const foreign = context.isTrusted ? null : await readForeignFolder(request.execCwd || context.root)
  const options = [
    ...['--permission-mode', permissionMode, ...modelOption(request), ...ONE_RECORD],
    ...(budgetUsd ? ['--max-budget-usd', String(budgetUsd)] : []),
    ...folderArguments(foreign),
  ]
  let record: Fields = {}
  context.onProgress({ kind: 'phase', text: memberHelperIntro('claude', model) })
  const run = await runLane(context, request, {
    engine: 'claude',
    command,
    args: ['-p', asArgument(prompt), ...options],
    recordedCommand: [command, '-p', PROMPT_MARK, ...options].join(' '),
    onStdoutLine(line) {
      const event = recordOf(jsonOf(line))
      if (event.type === 'result') record = event
    },
  })

  // A failed run may have no text but its errors.
  const said = textOf(record.result) || listOf(record.errors).map(textOf).join('\n')
  const output = record.type ? truncate(said, LONGEST_OUTPUT) : run.output
  tellAnswer(context, output)
  return {
    ...run,
    output,
    cost_usd: finiteNumber(record.total_cost_usd),
    ...failureIn(record, said, run, budgetUsd),
  }
}

function failureIn({ subtype, is_error }: Fields, said: string, run: AgentResult, budgetUsd?: number) {
  // A wall like that of the clock: the next run goes on from here.
  if (subtype === 'error_max_budget_usd')
    return { ok: false, timed_out: true, error: budgetStop(String(budgetUsd)) }
  if (is_error !== true || run.timed_out || run.stopped_early) return {}
  // Some versions end well all the same.
  return { ok: false, error: said || run.error || 'Claude ended with an error' }
}
