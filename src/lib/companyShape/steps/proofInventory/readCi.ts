/** Reads the backend's CI results from the code host. Changes nothing there. */
import { messageOf } from '../../../base/errors'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { present } from '../../packet/wording'
import { readFixture } from '../frame/receiptFiles'
import { backendRepoOf } from '../frame/settings'
import type { StepRun } from '../frame/step'
import { findCiRun, idOf, normalizeBackendCiEvidence } from './ciEvidence'

const GH_TIMEOUT_MS = 30_000
const RUN_FIELDS =
  'databaseId,displayTitle,headSha,status,conclusion,workflowName,event,createdAt,updatedAt,url'

export async function readBackendCiEvidence(run: StepRun) {
  const [repo, branch] = [backendRepoOf(run), run.given.text('--branch') ?? 'master']
  const fixture = run.given.path('--ci-fixture')
  const found = fixture ? recordOf(await readFixture(fixture)) : await readLive(run, repo, branch)
  return normalizeBackendCiEvidence(
    { ...found, repo: found.repo || repo, branch: found.branch || branch },
    fixture ? 'fixture' : 'live-gh-read-only',
  )
}

async function readLive(run: StepRun, repo: string, branch: string): Promise<Fields> {
  const commands: string[] = []

  /** The output as read by `parse`, or the reason for the failure. */
  async function gh(args: string[], parse = parseJson): Promise<{ value?: unknown; failure?: string }> {
    const { command, status, ok, stdout, error } = await run.command(['gh', ...args], GH_TIMEOUT_MS)
    commands.push(command)
    const failed = (why: string | null) => ({
      failure: `${command} failed with status ${status ?? 'unknown'}${why ? ` (${why})` : ''}`,
    })
    try {
      return ok ? { value: parse(stdout) } : failed(error)
    } catch (error) {
      return failed(`failed to parse JSON: ${messageOf(error)}`)
    }
  }

  async function readCheckRunAnnotations(job: Fields) {
    if (job.conclusion !== 'failure' || !idOf(job)) return []
    return listOf((await gh(['api', `/repos/${repo}/check-runs/${idOf(job)}/annotations`])).value)
  }

  /** If the details can't be read, the list's entry is used. */
  async function withJobs(listed: Fields) {
    const { value } = await gh([
      'run',
      'view',
      `${listed.databaseId}`,
      '--repo',
      repo,
      '--json',
      `${RUN_FIELDS},jobs`,
    ])
    if (!isRecord(value)) return listed
    const jobs: Fields[] = []
    for (const job of listOf(value.jobs).map(recordOf))
      jobs.push({ ...job, annotations: await readCheckRunAnnotations(job) })
    return { ...value, jobs }
  }

  const runs = await gh([
    'run',
    'list',
    '--repo',
    repo,
    '--branch',
    branch,
    '--limit',
    '10',
    '--json',
    RUN_FIELDS,
  ])
  const workflows = await gh(['workflow', 'list', '--repo', repo], parseWorkflowList)
  const ciRun = findCiRun(listOf(runs.value).map(recordOf))
  return {
    runs: runs.value,
    workflows: workflows.value,
    latestCiRun: ciRun?.databaseId ? await withJobs(ciRun) : ciRun,
    commands,
    unavailableReason: present(runs.failure, workflows.failure).join('; '),
  }
}

const parseJson = (output: string): unknown => JSON.parse(output || 'null')

/** The tool separates columns by tabs in a pipe, and by blanks in a terminal. */
const parseWorkflowList = (output: string) =>
  present(...output.split('\n').map(line => line.trim())).map(raw => {
    const [name, state, id] = raw.split(raw.includes('\t') ? '\t' : / {2,}/)
    return { name: name?.trim() || raw, state: state || null, id: id || null, raw }
  })
