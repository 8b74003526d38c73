/** The record of a fix run: the runtime saves it in a job file, which the worker reads once. */
import type { NativeProblemRun } from '../../../types'
import { textOf } from '../../base/json/fields'

/** The member who gets the task if the application itself is fixed. */
export const DESKTOP_OWNER = 'dozadur-irerod'
export const GATE_PATH = 'scripts/native-problem-verify.js'

export interface RunRequest extends Pick<NativeProblemRun, 'kind' | 'catalogProjectPath'> {
  /** The repository to fix. */
  projectPath: string
  sourceThreadId: string
  problem: string
  target: 'desktop' | 'project'
  /** The member who gets the task, and the one who was asked. */
  member?: string
  sourceMember?: string
  /** The installation folder of the command-line tool with its fleet. */
  cliRoot: string
  catalogRoot?: string
  /** The page that the person had open. */
  browser?: { url: string; title: string } | null
}

export interface RunRecord extends RunRequest, Omit<NativeProblemRun, keyof RunRequest> {
  /** The copy of the application that works on the run, with its start time, as several copies share these files. */
  ownerPid?: number
  ownerStart?: string
  /** The worker's process id, while it runs. */
  pid?: number
}

export type Job = RunRecord & { jobFile: string }

/** What a worker reports about itself. */
export type Progress = Partial<
  Pick<NativeProblemRun, 'stage' | 'message' | 'taskId' | 'buildEngine' | 'reviewEngine' | 'commit'>
>

// biome-ignore format: a list of names
const PUBLIC_KEYS = [
  'runId', 'sourceThreadId', 'projectPath', 'problem', 'stage', 'message', 'taskId', 'buildEngine', 'reviewEngine',
  'commit', 'updatedAt', 'kind', 'appSlug', 'catalogProjectPath',
] as const

/** The only fields of a run that leave the main process. */
export const publicRun = (record: RunRecord) =>
  Object.fromEntries(
    PUBLIC_KEYS.flatMap(key => (record[key] === undefined ? [] : [[key, record[key]]])),
  ) as unknown as NativeProblemRun

export const stopFileOf = (jobFile: string) => `${jobFile}.stop`
export const regressionPathOf = (runId: string) => `scripts/test-${runId}.js`

export const isRunId = (value: unknown): value is string => /^problem-[\da-f-]{36}$/.test(textOf(value))
export const isObjectId = (value: unknown): value is string => /^[\da-f]{40,64}$/.test(textOf(value))
export const isModelId = (value: unknown): value is string => /^[\w.:-]{1,100}$/.test(textOf(value))

export const newestFirst = (one: { updatedAt?: unknown }, other: { updatedAt?: unknown }): number =>
  textOf(other.updatedAt).localeCompare(textOf(one.updatedAt))
