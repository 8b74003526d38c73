/** The record of a fix run: the runtime keeps it in a job file, and the worker reads it there once. */
import type { NativeProblemRun } from '../../../types'
import { textOf } from '../../base/json/fields'

/** Whose task a fix of the application itself becomes. */
export const DESKTOP_OWNER = 'dozadur-irerod'
export const GATE_PATH = 'scripts/native-problem-verify.js'

export interface RunRequest extends Pick<NativeProblemRun, 'kind' | 'catalogProjectPath'> {
  /** The repository that is fixed. */
  projectPath: string
  sourceThreadId: string
  problem: string
  target: 'desktop' | 'project'
  /** Who gets the task, and who was asked. */
  member?: string
  sourceMember?: string
  /** Where the command-line tool with its fleet is installed. */
  cliRoot: string
  catalogRoot?: string
  /** The page that the person had before them. */
  browser?: { url: string; title: string } | null
}

export interface RunRecord extends RunRequest, Omit<NativeProblemRun, keyof RunRequest> {
  /** The copy of the application that works on it, and when that one started: several share these files. */
  ownerPid?: number
  ownerStart?: string
  /** The worker's, while it runs. */
  pid?: number
}

export type Job = RunRecord & { jobFile: string }

/** What a worker tells of itself. */
export type Progress = Partial<
  Pick<NativeProblemRun, 'stage' | 'message' | 'taskId' | 'buildEngine' | 'reviewEngine' | 'commit'>
>

// biome-ignore format: a list of names
const PUBLIC_KEYS = [
  'runId', 'sourceThreadId', 'projectPath', 'problem', 'stage', 'message', 'taskId', 'buildEngine', 'reviewEngine',
  'commit', 'updatedAt', 'kind', 'appSlug', 'catalogProjectPath',
] as const

/** All of a run that leaves the main process. */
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
