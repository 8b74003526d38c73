/** An approved job at the backend: sent once, and only read afterwards. */
import type { OrbCloudJob, OrbJob } from '../../../types'
import { statusOfError } from '../../backend/apiCallTelemetry'
import { MINUTE_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { type Fields, firstText, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import type { CloudRequest } from './orbBackend'

type News = Partial<Pick<OrbCloudJob, 'state' | 'evidence' | 'missionId'>>

const LONGEST_SEND_MS = 5 * MINUTE_MS
const MISSIONS = '/api/nuvro2/missions'

const STATUSES: [OrbJob['state'], string[]][] = [
  ['done', ['completed', 'done', 'succeeded', 'success']],
  ['failed', ['failed', 'error', 'cancelled', 'blocked', 'timed_out', 'stopped']],
  ['running', ['running', 'active', 'in_progress']],
]

export const missionBody = (job: OrbCloudJob, folder: string): Fields => ({
  text: job.title,
  source: 'orb',
  lane: 'fast',
  agent_id: job.agentId,
  idempotency_key: job.key,
  fanout: [
    {
      role: folder,
      agent_id: job.agentId,
      lane: 'fast',
      task: `${job.instruction}\nExpected result: ${job.expectedResult}`,
    },
  ],
})

/** Never rejects. Only a clear refusal counts as not started: after any other failure the mission may be running. */
export async function sendMission(request: CloudRequest, body: Fields): Promise<News> {
  try {
    const missionId = idOf(await request(MISSIONS, body))
    return missionId
      ? { missionId, evidence: ['Cloud mission acknowledged.'] }
      : { state: 'unknown', evidence: ['Awaiting acknowledgement; this approval will not be sent again.'] }
  } catch (error) {
    const status = numberOf((error as { statusCode?: unknown } | null)?.statusCode) ?? 0
    return status >= 400 && status < 500 && ![408, 409, 429].includes(status)
      ? { state: 'failed', evidence: [`Not started: ${messageOf(error)}`] }
      : {
          state: 'unknown',
          evidence: ['Checking whether the cloud accepted this approval. It will not be sent again.'],
        }
  }
}

/** Empty if there is no answer, or if it may be about another mission. */
export async function readMission(request: CloudRequest, job: OrbCloudJob): Promise<News> {
  const path = job.missionId
    ? `${MISSIONS}/${encodeURIComponent(job.missionId)}?details=true`
    : `${MISSIONS}/by-key?${new URLSearchParams({ agent_id: job.agentId, key: job.key, details: 'true' })}`
  let isUnheardOf = false
  const mission = recordOf(
    await request(path).catch(error => {
      isUnheardOf = statusOfError(error) === 404
    }),
  )
  const missionId = idOf(mission)
  // The job was saved, but the application ended before sending it.
  if (isUnheardOf && !job.missionId && job.state === 'queued' && Date.now() - job.startedAt > LONGEST_SEND_MS)
    return { state: 'failed', evidence: ['Not sent: Nuvro was closed too early. Approve it again.'] }
  if (!missionId || missionId !== (job.missionId ?? missionId)) return {}
  const { result, error } = mission
  const status = trimmedTextOf(mission.status).toLowerCase()
  const report =
    textOf(result) ||
    firstText(recordOf(result), ['text', 'summary']) ||
    (error ? textOf(error) || JSON.stringify(error) : `Mission status: ${status || 'queued'}`)
  return {
    missionId,
    state: STATUSES.find(([, statuses]) => statuses.includes(status))?.[0] ?? 'queued',
    evidence: [report],
  }
}

function idOf(answer: unknown): string {
  const { task_id, mission_id } = recordOf(answer)
  return String(task_id || mission_id || '')
}
