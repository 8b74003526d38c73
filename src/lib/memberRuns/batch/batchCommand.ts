/** A batch from its command line to its receipt. */
import { relative } from 'node:path'
import { readSettings } from '../../application/settings'
import { HOUR_MS } from '../../base/durations'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { shellQuote } from '../../base/text/shellQuote'
import { createCliLocation } from '../../productCli/cliLocation'
import { writeJsonAtomic } from '../../projects/ownFiles'
import { isOpenToTeam } from '../../security/folderTrust/openToTeam'
import { createRunNuvro } from '../wake/runNuvro'
import { type Candidates, findCandidates, selectMembers } from './candidates'
import type { MemberResult } from './memberResult'
import { type BatchOptions, type BatchPlace, readBatchOptions, USAGE } from './options'
import { batchFailureReason, summarizeBatchResults } from './outcome'
import { type BatchRun, runQueue, runSeekingQueue } from './queues'
import { clearLongLiveFile } from './runMember'

/** Landing a change may run a project's whole test suite. */
const FOLLOW_UP_LIMIT_MS = HOUR_MS

/** Answers the exit status. */
export async function batchCommand(place: BatchPlace, print: (text: string) => void): Promise<number> {
  const start = new Date()
  const options = readBatchOptions(place, start)
  if (options.help) {
    print(USAGE)
    return 0
  }
  const candidates = await findCandidates(options)
  const selected = await selectMembers(options, candidates)

  async function writeReceipt(ending: object) {
    const beginning = receiptBeginning(options, candidates, selected, start)
    const receipt = { ...beginning, ...ending, finished_at: new Date().toISOString() }
    await writeJsonAtomic(options.receiptPath, receipt)
    return JSON.stringify(receipt, null, 2)
  }

  const refusal = await whyNot(options, candidates, place.appPath)
  if (refusal) {
    const { line, ...ending } = refusal
    const receipt = await writeReceipt(ending)
    print(options.json ? receipt : line)
    return 1
  }

  await clearLongLiveFile(options.root)
  const ending = endingOf(await (options.seekWork ? runSeekingQueue : runQueue)(selected, options), options)
  const receipt = await writeReceipt(ending)
  const lines = [
    `Member batch ${ending.status}: ${ending.completed_count}/${ending.started_count} ok`,
    `Receipt: ${relative(options.root, options.receiptPath)}`,
  ]
  print(options.json ? receipt : lines.join('\n'))
  if (options.execute && (await isOpenToTeam(options.root))) await followUp(options, place.appPath)
  return ending.ok ? 0 : 1
}

async function whyNot(options: BatchOptions, { members }: Candidates, appPath: string) {
  if (options.execute && !options.confirmed) {
    const reason = 'execute_requires_confirm_autonomy_policy'
    const again = `node ${shellQuote(scriptPathIn(appPath, 'member-operate-batch'))}`
    const next_command = `${again} --execute --confirm-autonomy-policy --limit ${options.limit} --concurrency ${options.concurrency}`
    return { status: 'blocked', reason, next_command, line: `Member batch blocked: ${reason}` }
  }
  if (members.length === 0) {
    const reason = 'no local nuvro/team/*/MEMBER.md members found'
    return { status: 'no_members', reason, line: 'No local members found.' }
  }
  if (await pathExistsAsync(options.script)) return null
  const reason = `missing script: ${options.script}`
  return { status: 'missing_member_operate_script', reason, line: reason }
}

const receiptBeginning = (
  options: BatchOptions,
  { members, source }: Candidates,
  selected: string[],
  start: Date,
) => ({
  schema: 'nuvro.member_operate_batch.v1',
  member: 'operate-batch',
  ok: false,
  mode: options.execute ? 'execute' : 'dry_run',
  project_root: options.root,
  member_operate_script: options.script,
  limit: options.limit,
  concurrency: options.concurrency,
  max_wall_seconds: options.maxWallSeconds,
  agent: options.agent,
  model: options.model,
  codex_model: options.codexModel,
  codex_effort: options.codexEffort,
  devin_model: options.devinModel,
  live_proof: options.liveProof,
  force_wake: options.force,
  seek_work: options.seekWork,
  safety: {
    human_accept: false,
    xp_after_human_accept: true,
    live_auto_accept: false,
    member_operate_sets_agent_proof_only_env: true,
  },
  members_requested: members,
  members_selected: selected,
  roster_source: source,
  roster_size: members.length,
  started_at: start.toISOString(),
  receipt_path: options.receiptPath,
})

function endingOf({ results, deferred, stopReason }: BatchRun, { seekWork }: BatchOptions) {
  const count = (counts: (result: MemberResult) => unknown) => results.filter(counts).length
  const failed = count(({ ok }) => !ok)
  const engines = count(({ agent_started }) => agent_started)
  const goodStatus = seekWork && engines === 0 ? 'idle' : 'completed'
  return {
    ok: failed === 0,
    members_selected: results.map(({ member }) => member),
    status: failed ? 'failed' : goodStatus,
    reason: failed ? [stopReason, batchFailureReason(results)].filter(Boolean).join(': ') : null,
    deferred_members: deferred,
    stop_reason: stopReason,
    agent_started_count: engines,
    useful_change_count: count(({ useful_change }) => useful_change),
    started_count: results.length,
    completed_count: results.length - failed,
    failed_count: failed,
    outcome: summarizeBatchResults(results),
    results,
  }
}

/** Work that was proved moves on without waiting for the tool's own next round. The tool's answers are ignored. */
async function followUp({ root, env }: BatchOptions, appFolder: string): Promise<void> {
  const location = createCliLocation({ env, appFolder, nuvroCliCheckout: readSettings(env).nuvroCliCheckout })
  const nuvroBin = location.nuvroCliBin()
  const runNuvro = createRunNuvro({ root, env, location, nuvroBin, timeoutMs: FOLLOW_UP_LIMIT_MS })
  await Promise.all([
    runNuvro('certify', ['task', 'certify-verified', '--as', 'validator', '--json']),
    runNuvro('autoland', ['autoland', 'tick', '--json']),
  ])
}
