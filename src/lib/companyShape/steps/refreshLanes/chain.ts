/** Leads from a possibly moving master to a packet for each lane. A stage runs only if nothing blocks. */
import { MINUTE_MS } from '../../../base/durations'
import { listOf, recordOf } from '../../../base/json/fields'
import { PREFLIGHT_VALID_FOR_SECONDS } from '../../batch'
import { LANES } from '../../lanes'
import { present } from '../../packet/wording'
import { flag, list, record, summarize, text, texts } from '../../receipts/summaryFields'
import { type ChildAnswer, hasAnswered, receiptFileFields } from '../frame/childAnswer'
import { outputStart } from '../frame/programs'
import { loadReceiptFile } from '../frame/receiptFiles'
import { EXIT } from '../frame/step'
import { CLEAN } from '../laneIntegration/trial'
import { type Children, POST_GATE } from './children'

/** A lane is integrated only with a fresh preflight, which a few lanes' checks can outlast. */
const PREFLIGHT_SERVES_MS = PREFLIGHT_VALID_FOR_SECONDS * 1000 - MINUTE_MS

export async function runChain(root: string, lanes: string[], children: Children, now: () => number) {
  const blockers: string[] = []
  const steps: ReturnType<typeof summarizeCommand>[] = []
  const laneIntegrations: IntegrationEntry[] = []
  const lanePackets: ReturnType<typeof packetEntry>[] = []
  let target: string | null = null
  let postTarget: string | null = null
  let preflightReceipt: string | null = null
  let preflightAt = 0
  const block = (...found: unknown[]) => void blockers.push(...present(...found))

  function validateLanes() {
    const unknown = lanes.filter(id => !LANES.has(id))
    block(unknown.length > 0 && `unknown lane(s): ${unknown.join(', ')}`)
  }

  /** Records a step that has run a preflight, and returns the master that this found. */
  async function enterGate(
    label: string,
    refresh: () => Promise<ChildAnswer>,
  ): Promise<{ answer: ChildAnswer; sha: string | null }> {
    preflightAt = now()
    const answer = await refresh()
    steps.push(summarizeCommand(label.replaceAll(' ', '-'), answer))
    const path = text(recordOf(answer.packet?.latest).preflightReceipt)
    preflightReceipt = path ?? preflightReceipt
    const { sha = null, fault } = await readBackendShaFromPreflight(root, path)
    block(...answer.receiptFileBlockers, fault && `${label} ${fault}`)
    return { answer, sha }
  }

  /** A held gate is enough, as a lane doesn't need the whole batch to be askable. */
  async function findStableTarget() {
    const { answer, sha } = await enterGate('wait-stable', children.waitStable)
    target = sha ?? text(recordOf(answer.packet?.latest).targetBackendMasterSha)
    block(
      !(hasAnswered(answer) && preflightReceipt && target) && 'could not establish a stable preflight target',
    )
  }

  async function integrateLanes() {
    for (const laneId of lanes) {
      if (blockers.length === 0 && now() - preflightAt > PREFLIGHT_SERVES_MS) await confirmTarget()
      if (blockers.length > 0 || !preflightReceipt) return
      const entry = integrationEntry(laneId, await children.runLaneIntegration(laneId, preflightReceipt))
      laneIntegrations.push(entry)
      block(...integrationBlockers(entry, target))
    }
  }

  async function confirmTarget() {
    const { answer, sha } = await enterGate(POST_GATE, children.gateRefresh)
    postTarget = sha
    if (!hasAnswered(answer))
      block('post-integration gate refresh did not return a readable hold/ready packet')
    else if (!postTarget) block('post-integration gate refresh did not expose a backend master target')
    else if (postTarget !== target)
      block(`backend master moved from ${target} to ${postTarget} after lane integrations`)
  }

  async function writePackets() {
    for (const laneId of lanes) {
      const entry = packetEntry(laneId, await children.runLanePacket(laneId))
      lanePackets.push(entry)
      block(
        ...entry.receiptFileBlockers,
        (entry.status !== EXIT.ready || !entry.safeToAskHumanApproval) &&
          `lane ${laneId} packet is ${entry.readinessState ?? 'not askable'}`,
      )
    }
  }

  for (const stage of [validateLanes, findStableTarget, integrateLanes, confirmTarget, writePackets])
    if (blockers.length === 0) await stage()
  return { target, postTarget, preflightReceipt, steps, laneIntegrations, lanePackets, blockers }
}

async function readBackendShaFromPreflight(
  root: string,
  path: string | null,
): Promise<{ sha?: string; fault?: string }> {
  if (!path) return { fault: 'preflight receipt path is missing' }
  const { receipt, receiptPath, declaredReceiptPath } = await loadReceiptFile(root, path)
  if (!receipt) return { fault: 'preflight receipt file is missing or unreadable' }
  if (declaredReceiptPath !== receiptPath)
    return { fault: 'preflight receiptPath must match the provided receipt file' }
  const sha = text(receipt.backendMasterSha)
  return sha ? { sha } : { fault: 'preflight backend master SHA is missing' }
}

function integrationBlockers(entry: IntegrationEntry, target: string | null): string[] {
  const {
    laneId,
    integrationStatus,
    targetBackendMasterSha: merged,
    fetchedBackendMasterSha: fetched,
  } = entry
  if (entry.receiptFileBlockers.length > 0) return entry.receiptFileBlockers
  if (entry.status !== EXIT.ready || integrationStatus !== CLEAN)
    return [`lane ${laneId} integration is ${integrationStatus ?? 'not clean'}`]
  if (merged !== target)
    return [`lane ${laneId} target ${merged ?? 'unknown'} does not match gate target ${target}`]
  if (fetched && fetched !== target)
    return [`lane ${laneId} fetched backend master ${fetched} differs from gate target ${target}`]
  return []
}

const summarizeCommand = (label: string, answer: ChildAnswer) => ({
  label,
  command: answer.command,
  status: answer.status,
  ok: hasAnswered(answer),
  ...receiptFileFields(answer),
  statusText: text(answer.packet?.status),
  ...(!answer.packet && { stdout: outputStart(answer.stdout) }),
})

const laneEntry = (laneId: string, answer: ChildAnswer) => ({
  laneId,
  command: answer.command,
  status: answer.status,
  ...receiptFileFields(answer),
})

type IntegrationEntry = ReturnType<typeof integrationEntry>

const INTEGRATION_PROOF = {
  ...texts('targetBackendMasterSha', 'fetchedBackendMasterSha'),
  currentWithLatestPreflight: flag,
  conflictFiles: list,
  worktreeCleanup: record,
}

const integrationEntry = (laneId: string, answer: ChildAnswer) => ({
  ...laneEntry(laneId, answer),
  integrationStatus: text(answer.packet?.status),
  ...summarize(INTEGRATION_PROOF, answer.packet),
  safeToAct: false,
  blockers: listOf(answer.packet?.blockers),
})

function packetEntry(laneId: string, answer: ChildAnswer) {
  const { state, safeToAskHumanApproval, blockers } = recordOf(answer.packet?.readiness)
  return {
    ...laneEntry(laneId, answer),
    readinessState: text(state),
    safeToAskHumanApproval: Boolean(safeToAskHumanApproval),
    safeToAct: false,
    blockers: listOf(blockers),
  }
}
