/** What the events and the receipt of a turn must show for each kind of prompt. */
import { type Fields, hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { type ContractTurn, evidenceOf, nuvro2DesktopEventSummary } from './evidence'

/** A source of "any" accepts every lane. */
export interface ContractOptions {
  workspacePath: string
  inventorySource?: string
  casualSource?: string
  capabilitySource?: string
  requireReceiptModel?: boolean
}

export type TurnOptions = ContractOptions &
  Pick<ContractTurn, 'label' | 'kind' | 'model'> & { turn: ContractTurn }

type Evidence = ReturnType<typeof evidenceOf> & { receipt: Fields }
type Check = [fails: unknown, message: string]

export function nuvro2DesktopTurnFailure(options: TurnOptions) {
  const { turn, label } = options
  const evidence = evidenceOf(turn)
  const { receipt, final } = evidence
  const checks: Check[] = [
    [turn.timedOut, 'timed out'],
    ...(receipt ? receiptChecks({ ...evidence, receipt }, options) : [[true, 'missing receipt'] as Check]),
  ]
  const message = checks.find(([fails]) => fails)?.[1]
  if (!message) return null
  const summary = nuvro2DesktopEventSummary(turn.events, receipt, final)
  return { label, message, summary, turn: { ...turn, receipt, final } }
}

export function assertNuvro2DesktopTurn(options: TurnOptions): void {
  const failure = nuvro2DesktopTurnFailure(options)
  if (failure)
    throw new Error(`${failure.label}: ${failure.message}\n${JSON.stringify(failure.summary, null, 2)}`)
}

export function summarizeNuvro2DesktopTurn(turn: ContractTurn) {
  const { label, title, model, kind, prompt } = turn
  const { receipt, final, details, toolEvents, presentationToolEvents } = evidenceOf(turn)
  const optional = {
    label,
    title,
    prompt,
    runtime: recordOf(receipt?.tool_runtime).status,
    fastPath: details.fast_path || receipt?.policy,
  }
  return {
    ok: true,
    model,
    kind,
    source: receipt?.source,
    toolEvents,
    presentationToolEvents,
    modelCalls: Number(details.model_call_count) || 0,
    realCostUsd: recordOf(recordOf(receipt?.billing).usage_observation).real_cost_usd ?? null,
    final: final.slice(0, 160),
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
  }
}

/** Judges what a runner collected. The first turn that fails decides. */
export function validateNuvro2DesktopContractResult(collected: Fields, options: ContractOptions): Fields {
  if (collected.ok === false) return collected
  const { turns: given, ...rest } = collected
  const turns: ContractTurn[] = listOf(given).map(recordOf)
  for (const turn of turns) {
    const { model, kind, prompt = '' } = turn
    const label =
      turn.label || turn.title || `${model || 'model'} ${kind || 'turn'} ${JSON.stringify(prompt)}`
    const failed = nuvro2DesktopTurnFailure({ ...options, turn, label, kind, model })
    if (!failed) continue
    const { message, summary } = failed
    return { ...rest, ok: false, error: `${label} failed: ${message}`, failure: { label, message, summary } }
  }
  return { ...rest, ok: true, results: turns.map(summarizeNuvro2DesktopTurn) }
}

function receiptChecks(evidence: Evidence, options: TurnOptions): Check[] {
  const { success, workspace, expectation } = evidence.receipt
  const { kind = '', workspacePath } = options
  return [
    [success !== true, 'receipt.success was not true'],
    [workspace !== workspacePath, `receipt.workspace was not ${workspacePath}`],
    [
      /\b(?:done|completed?)\b/i.test(textOf(recordOf(expectation).label)),
      'receipt expectation used fake completion language',
    ],
    ...(BY_KIND.get(kind)?.(evidence, options) ?? [
      [true, `unknown Nuvro2 Desktop contract kind: ${kind}`] as Check,
    ]),
  ]
}

function casual({ receipt, details, toolEvents, text, final }: Evidence, options: TurnOptions): Check[] {
  const { casualSource = 'any', requireReceiptModel, model } = options
  return [
    [!comesFrom(receipt, casualSource), `casual did not route through ${casualSource}`],
    [toolEvents > 0, 'casual greeting used local tools'],
    [details.tool_required !== false, 'casual greeting was tool-required'],
    [details.missing_tool_retry_used, 'casual greeting used missing-tool retry'],
    [text.includes('retrying_with_required_local_tool'), 'casual greeting triggered required-tool retry'],
    [
      /\b(?:Root files:|Folders:|Nuvro docs:|Source:|Using\s+List)/i.test(text),
      'casual greeting looked like file inventory',
    ],
    [!hasText(final), 'casual greeting returned empty final text'],
    [
      requireReceiptModel && model && ![receipt.model, receipt.model_spec].some(hasText),
      'missing receipt model',
    ],
  ]
}

function inventory({ receipt, details, text }: Evidence, { inventorySource }: TurnOptions): Check[] {
  const isFast =
    details.fast_path === 'file_inventory' || receipt.policy === 'nuvro-2-file-inventory-fast-path'
  const isVerified =
    details.verifier_passed === true &&
    Number(details.tool_event_count) > 0 &&
    listOf(details.tool_types).includes('list')
  const byDesktop: Check[] = [
    [receipt.source !== 'desktop_workspace_inventory', 'inventory did not use desktop workspace inventory'],
    [
      recordOf(receipt.tool_runtime).status !== 'desktop_inventory',
      'inventory receipt did not mark desktop inventory runtime',
    ],
    [
      recordOf(receipt.computer_context).folder_is_computer !== true,
      'inventory receipt did not mark folder_is_computer',
    ],
  ]
  const byBackend: Check[] = [
    [!isFast && !isVerified, 'file inventory had neither fast-path nor verified list-tool evidence'],
  ]
  const signs = ['Root files:', 'Folders:', 'package.json', 'nuvro/MAP.md', 'src/']
  return [
    ...(inventorySource === 'desktop' ? byDesktop : byBackend),
    [!signs.some(sign => text.includes(sign)), 'inventory did not expose workspace file evidence'],
  ]
}

function capability({ receipt, details, toolEvents, text }: Evidence, options: TurnOptions): Check[] {
  const { capabilitySource = 'any', workspacePath } = options
  const isFast =
    details.fast_path === 'workspace_capability' ||
    receipt.policy === 'nuvro-2-workspace-capability-fast-path'
  const isVerified = details.verifier_passed === true && details.tool_required === false
  const namesWorkspace = /\b(?:local|this)\s+(?:computer\s+)?(?:workspace|project)\b/i.test(text)
  return [
    [!comesFrom(receipt, capabilitySource), `capability did not route through ${capabilitySource}`],
    [toolEvents > 0, 'capability question used local tools'],
    [!isFast && !isVerified, 'capability had neither fast-path nor verified no-tool evidence'],
    [details.tool_required !== false, 'capability question was tool-required'],
    [
      !text.includes(workspacePath) || !namesWorkspace,
      'capability answer did not expose local workspace truth',
    ],
  ]
}

const BY_KIND = new Map(Object.entries({ casual, inventory, capability }))

const comesFrom = (receipt: Fields, source: string) => source === 'any' || receipt.source === source
