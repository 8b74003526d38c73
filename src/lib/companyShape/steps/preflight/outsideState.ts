/** The external state that the preflight judges: read live, or from a fixture. */
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { BATCH_PRS } from '../../batch'
import { present } from '../../packet/wording'
import { text } from '../../receipts/summaryFields'
import { readBackendMaster } from '../backendMaster'
import type { CommandRecord } from '../frame/programs'
import { readFixture } from '../frame/receiptFiles'
import type { StepRun } from '../frame/step'
import { parseFeedbackOutput } from './expectedQueue'
import { PR_FIELDS, summarizePr, unreadablePr } from './pullRequests'

export interface OutsideState {
  backendMasterSha: string | null
  prs: Fields[]
  feedbackQueue: Fields
  commands: unknown[]
}

export async function loadLiveState(run: StepRun, backendRoot: string, repo: string): Promise<OutsideState> {
  const master = await readBackendMaster(run, backendRoot)
  const commands = [{ label: 'backend-master-ls-remote', ...master.record }]
  async function ask(label: string, words: string[]) {
    const record = await run.command(words, 60_000)
    commands.push({ label, ...record })
    return record
  }

  const prs: Fields[] = []
  for (const number of BATCH_PRS) {
    const view = await ask(`pr-${number}`, [
      'gh',
      'pr',
      'view',
      `${number}`,
      '--repo',
      repo,
      '--json',
      PR_FIELDS,
    ])
    prs.push(
      view.ok
        ? summarizePr(required(jsonOf(view.stdout), `gh pr view ${number} printed no JSON object`))
        : unreadablePr(number, `gh pr view failed: ${describeRunFailure(view)}`),
    )
  }

  const list = await ask('feedback-list', ['nuvro', 'feedback', 'list'])
  const feedbackQueue = list.ok
    ? parseFeedbackOutput(list.stdout)
    : {
        total: 0,
        open: 0,
        canonicalOpenIds: [],
        resolved: 0,
        error: `nuvro feedback list failed: ${describeRunFailure(list)}`,
      }
  return { backendMasterSha: master.sha, prs, feedbackQueue, commands }
}

export async function loadFixture(path: string): Promise<OutsideState> {
  const { backendMasterSha, prs, feedbackQueue, commands } = recordOf(await readFixture(path))
  return {
    backendMasterSha: text(backendMasterSha),
    prs: BATCH_PRS.map(number =>
      summarizePr(required(recordOf(prs)[number], `${path} has no PR #${number}`)),
    ),
    feedbackQueue: required(feedbackQueue, `${path} has no feedbackQueue`),
    commands: listOf(commands),
  }
}

function required(record: unknown, otherwise: string): Fields {
  if (!isRecord(record)) throw new Error(otherwise)
  return record
}

const describeRunFailure = ({ errorCode, error, signal, status, stderr, stdout }: CommandRecord) =>
  present(
    errorCode && `error ${errorCode}`,
    error,
    signal && `signal ${signal}`,
    status === null ? 'no exit status' : `exit ${status}`,
    stderr,
    stdout,
  ).join('; ')
