/**
 * The frame of every step of the batch: read the arguments, do the work, write one receipt, print it. A step only
 * returns its findings. If it throws, the run ends with status 1 and prints nothing.
 */
import { resolve } from 'node:path'
import type { Fields } from '../../../base/json/fields'
import { writeJsonAtomic } from '../../../projects/ownFiles'
import { LANES } from '../../lanes'
import { readStepArguments, type StepArguments } from './arguments'
import { createPrograms, type Programs } from './programs'
import { receiptSchema, writeNewReceipt } from './receiptFiles'

/** A hold is a valid result too: its receipt says what isn't ready. */
export const EXIT = { ready: 0, failed: 1, held: 2 } as const

export interface Step {
  /** Such as "gate-refresh". Determines the names of the script, the receipt and its schema. */
  kind: string
  /** For `--help`: the options, and the lines below them. */
  usage: [options: string, ...about: string[]]
  /** The options that take a value. If `--out` and `--project` are listed, the frame handles them. */
  valueOptions: string[]
  /** Options that prevent writing the receipt. By default `--no-write`. */
  noWriteFlags?: string[]
  /** Makes `--list` print the lanes. */
  listsLanes?: boolean
  work(run: StepRun): Promise<StepOutcome>
}

export interface StepRun extends Programs {
  root: string
  env: NodeJS.ProcessEnv
  given: StepArguments
  /** When the run began. */
  generatedAt: string
  isWriting: boolean
  now(): number
  /** Writes a line to standard error, under the step's name. */
  progress(line: string): void
  catchStop(): AbortSignal
}

export interface StepOutcome {
  exitStatus: number
  /** Part of the receipt's name. */
  laneId?: string
  /** A function, as the path is known only during writing. May be called several times. */
  receipt(head: ReceiptHead): Fields
  /** Called between writing and printing, but only if the receipt was written. */
  afterWriting?(): Promise<void>
}

export interface ReceiptHead {
  schema: string
  generatedAt: string
  projectRoot: string
  receiptPath: string | null
}

export interface StepLaunch {
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
  appPath: string
  now(): number
  writeError(text: string): void
  catchStop(): AbortSignal
}

export async function runStep(
  step: Step,
  launch: StepLaunch,
): Promise<{ exitStatus: number; output: string }> {
  const { args, cwd, env, now, writeError, catchStop } = launch
  const given = readStepArguments(args, step.valueOptions, cwd)
  if (given.has('--help', '-h')) return { exitStatus: EXIT.ready, output: usageOf(step) }
  if (step.listsLanes && given.has('--list')) return { exitStatus: EXIT.ready, output: printed(laneList()) }

  const root = given.path('--project') ?? resolve(cwd)
  const generatedAt = new Date(now()).toISOString()
  const isWriting = !given.has(...(step.noWriteFlags ?? ['--no-write']))
  const outcome = await step.work({
    ...createPrograms(root, launch),
    root,
    env,
    given,
    generatedAt,
    isWriting,
    now,
    progress: line => writeError(`[feedback-batch:${step.kind}] ${line}\n`),
    catchStop,
  })

  const receiptAt = (receiptPath: string | null) =>
    outcome.receipt({ schema: receiptSchema(step.kind), generatedAt, projectRoot: root, receiptPath })
  let path: string | null = null
  if (isWriting) {
    path = given.path('--out')
    if (path) await writeJsonAtomic(path, receiptAt(path))
    else
      path = await writeNewReceipt({ root, kind: step.kind, laneId: outcome.laneId, generatedAt }, receiptAt)
    await outcome.afterWriting?.()
  }
  return { exitStatus: outcome.exitStatus, output: printed(receiptAt(path)) }
}

const usageOf = ({ kind, usage: [options, ...about] }: Step) =>
  [`Usage: node scripts/feedback-batch-${kind} ${options}`, '', ...about].join('\n')

const laneList = () => ({
  schema: receiptSchema('lanes'),
  lanes: [...LANES].map(([id, { title, prs }]) => ({ id, title, prs })),
})

const printed = (record: object) => JSON.stringify(record, null, 2)
