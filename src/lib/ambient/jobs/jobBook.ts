/**
 * Jobs in the days' state files. A job outlives its session, and a newer session may have loaded the same day meanwhile,
 * so a change names its fields and goes onto whichever copy of the job is the latest.
 */
import { stat } from 'node:fs/promises'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { readJsonStrict, writeJsonAtomic } from '../../base/files/strictJson'
import { listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { listDays } from '../learning/dayFiles'
import { dayFolder } from '../service/day/dayFolder'
import type { SavedJob } from '../service/day/dayState'
import type { JobsHost } from '../service/jobsLane'
import type { JobPatch } from './truth'

export interface FiledJob {
  /** The state file of its day. */
  file: string
  job: SavedJob
}

export type JobBook = ReturnType<typeof createJobBook>

export function createJobBook(
  { day, emit }: JobsHost,
  nightRoot: string,
  queueFileOperation: QueueFileOperation,
) {
  const isLoaded = (file: string) => day.folder?.state === file
  /** Every day's file is checked every few seconds, and hardly one changes. */
  const known = new Map<string, { version: string; jobs: SavedJob[] }>()

  async function savedJobsIn(file: string): Promise<SavedJob[]> {
    const found = await stat(file).catch(() => undefined)
    const version = found ? [found.ino, found.mtimeMs, found.size].join() : ''
    const before = known.get(file)
    if (before?.version === version) return before.jobs
    const read = await readDay(file)
    if (read) known.set(file, { version, jobs: read.jobs })
    return read?.jobs ?? []
  }

  /** A loaded day is never older than its file. */
  async function jobsIn(file: string): Promise<SavedJob[]> {
    const saved = isLoaded(file) ? [] : await savedJobsIn(file)
    return isLoaded(file) ? day.state.jobs : saved
  }

  /** Undefined when the job is gone. */
  const latest = async ({ file, job }: FiledJob) => (await jobsIn(file)).find(other => isSameJob(other, job))

  return {
    jobsIn,
    latest,

    async all(): Promise<FiledJob[]> {
      const files = new Set((await listDays(nightRoot)).map(date => dayFolder(nightRoot, date).state))
      if (day.folder) files.add(day.folder.state)
      const filed: FiledJob[] = []
      for (const file of files) filed.push(...(await jobsIn(file)).map(job => ({ file, job })))
      return filed
    },

    /** A failed write is ignored: the change stays in memory, and the next save writes it. */
    async change({ file, job }: FiledJob, patch: JobPatch): Promise<void> {
      Object.assign(job, patch)
      await queueFileOperation(file, async () => {
        const copy = (await latest({ file, job })) ?? job
        await persistAmbientJob(file, copy === job ? job : Object.assign(copy, patch))
      })
      if (isLoaded(file)) emit()
    },
  }
}

/** Changes nothing else in the file, and leaves a missing or broken one alone. */
async function persistAmbientJob(file: string, job: SavedJob): Promise<void> {
  const state = await readDay(file)
  if (!state) return
  const index = state.jobs.findIndex(other => isSameJob(other, job))
  const jobs = index < 0 ? [...state.jobs, job] : state.jobs.with(index, job)
  await writeJsonAtomic(file, { ...state, jobs, updatedAt: new Date().toISOString() })
}

async function readDay(file: string) {
  const read = await readJsonStrict(file)
  const state = recordOf(read.ok && read.json)
  return Array.isArray(state.jobs)
    ? { ...state, jobs: listOf<SavedJob>(state.jobs).filter(isRecord) }
    : undefined
}

const isSameJob = (one: SavedJob, other: SavedJob) => one.id === other.id && one.sessionAt === other.sessionAt
