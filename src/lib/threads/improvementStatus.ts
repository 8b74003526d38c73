/** What the receipts of past turns say about the engines. Nothing of it leaves this computer. */
import { mkdir } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ImprovementStatus, LocalCodexImproveResult, NuvroTurnReceipt } from '../../types'
import { readTextOrEmpty } from '../base/files/fileProbes'
import { walkJsonFiles } from '../base/files/walkJsonFiles'
import { numberOf } from '../base/json/fields'
import { isRecord, jsonOf } from '../base/json/json'
import { isTrainingEligibleReceipt } from './trainingReceipt'

const MOST_RECEIPTS = 1000
const MOST_RECENT = 12

export interface ImprovementStatusNeeds {
  receiptsFolder: string
  telemetryFile: string
  showInternalReceipts: boolean
  allowTrainingReceipts: boolean
  /** The newest run in which Codex improved a project by itself. */
  loadLatestLocalCodexImproveReceipt: () => Promise<LocalCodexImproveResult | null>
}

interface Row {
  receipt: Partial<NuvroTurnReceipt>
  file: string
  eligible: boolean
  toolCount: number
  createdAt: number
}

export function createImprovementStatus({
  receiptsFolder,
  telemetryFile,
  showInternalReceipts: enabled,
  allowTrainingReceipts,
  loadLatestLocalCodexImproveReceipt,
}: ImprovementStatusNeeds) {
  const nothing: ImprovementStatus = {
    enabled,
    customerVisible: false,
    trainingUploadEnabled: false,
    dataMode: 'hidden',
    receiptsDir: receiptsFolder,
    telemetryFile,
    totals: { receipts: 0, eligible: 0, successful: 0, failed: 0, interrupted: 0, budgetExhausted: 0 },
    models: [],
    recent: [],
    candidate: null,
  }

  async function build(): Promise<ImprovementStatus> {
    await mkdir(receiptsFolder, { recursive: true })
    const files = await walkJsonFiles(receiptsFolder, MOST_RECEIPTS)
    const rows: Row[] = []
    for (const file of files) {
      const receipt = jsonOf(await readTextOrEmpty(file))
      if (isRecord(receipt)) rows.push(rowOf(receipt, file))
    }
    return {
      ...nothing,
      trainingUploadEnabled: allowTrainingReceipts,
      dataMode: allowTrainingReceipts ? 'opt-in export allowed' : 'local-only; no training upload',
      totals: totalsOf(rows),
      models: modelsOf(rows),
      recent: rows
        .toSorted((one, other) => other.createdAt - one.createdAt)
        .slice(0, MOST_RECENT)
        .map(recentOf),
      localCodex: await loadLatestLocalCodexImproveReceipt(),
    }
  }

  /** Never fails; what went wrong is in the answer. */
  return async function buildImprovementStatus(): Promise<ImprovementStatus> {
    if (!enabled) return { ...nothing, localCodex: null }
    return build().catch((error: Error) => ({ ...nothing, dataMode: 'error', error: error.message }))
  }
}

function rowOf(receipt: Partial<NuvroTurnReceipt>, file: string): Row {
  return {
    receipt,
    file,
    eligible: isTrainingEligibleReceipt(receipt),
    toolCount: receipt.tool_events?.length ?? 0,
    createdAt: Date.parse(receipt.created_at ?? '') || 0,
  }
}

function totalsOf(rows: Row[]): ImprovementStatus['totals'] {
  const count = (test: (row: Row) => boolean) => rows.filter(test).length
  return {
    receipts: rows.length,
    eligible: count(({ eligible }) => eligible),
    successful: count(({ receipt }) => receipt.success === true),
    failed: count(({ receipt }) => receipt.success === false || receipt.status === 'error'),
    interrupted: count(({ receipt }) => receipt.status === 'interrupted'),
    budgetExhausted: count(
      ({ receipt }) =>
        receipt.status === 'budget_exhausted' ||
        /\b(?:tool budget|max turns) reached\b/i.test(receipt.final || receipt.error || ''),
    ),
  }
}

function modelsOf(rows: Row[]): ImprovementStatus['models'] {
  const models = [...new Set(rows.map(({ receipt }) => modelOf(receipt)))]
  return models
    .map(model => {
      const turns = rows.filter(({ receipt }) => modelOf(receipt) === model)
      const latencies = turns.flatMap(({ receipt }) => numberOf(receipt.latency_ms) ?? [])
      return {
        model,
        count: turns.length,
        eligible: turns.filter(({ eligible }) => eligible).length,
        avgLatencyMs: latencies.length > 0 ? Math.round(mean(latencies)) : null,
        avgToolEvents: Number(mean(turns.map(({ toolCount }) => toolCount)).toFixed(2)),
      }
    })
    .sort((one, other) => other.count - one.count)
}

function recentOf({ receipt, file, eligible, toolCount }: Row): ImprovementStatus['recent'][number] {
  return {
    requestId: receipt.requestId || basename(file, '.json'),
    threadId: receipt.threadId || '',
    model: modelOf(receipt),
    status: receipt.status || (receipt.success === false ? 'error' : 'ok'),
    score: numberOf(receipt.score),
    expectation: receipt.expectation?.label ?? '',
    latencyMs: numberOf(receipt.latency_ms),
    toolCount,
    filesChanged: receipt.files_changed?.length ?? 0,
    eligible,
    createdAt: receipt.created_at ?? null,
    path: file,
  }
}

const modelOf = ({ model, model_spec }: Partial<NuvroTurnReceipt>) => String(model || model_spec || 'unknown')
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
