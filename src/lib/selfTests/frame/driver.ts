/** What a self-test's driver is given, and what becomes of its answer: one line of output and the exit code. */
import type { BrowserWindow } from '../../../../shell'
import type { SelfTestName } from '../../application/startup/selfTest'
import { messageOf } from '../../base/errors'
import { type Fields, finiteNumber } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { PageCall } from './pageCode'

export interface Result extends Fields {
  ok: boolean
  error?: string
}

/** Answers what the line shall hold. The frame adds `elapsedMs`, and makes a failure of whatever is thrown. */
export type Driver = (run: SelfTestRun) => Promise<Result>

export interface DriverNeeds {
  env: NodeJS.ProcessEnv
  appPath: string
  dataFolder: string
  readClipboard(): Promise<string>
  printLine(line: string): Promise<void>
  exit(code: number): void
}

export interface SelfTestRun extends Pick<DriverNeeds, 'env' | 'appPath' | 'dataFolder' | 'readClipboard'> {
  window: BrowserWindow
  /** Such as "stop-control-smoke". */
  label: string
  timeoutMs: number
  startedAt: number
  /** `TARQUEN_<self-test>_SMOKE_<name>`, unless it is empty. */
  knob(name: string, otherwise?: string): string
  numberKnob(name: string, otherwise: number): number
  /** Each call has the whole time limit. A script that throws, or whose page goes away, answers as a failed one. */
  inPage<Answer extends Fields = Fields>(call: PageCall): Promise<Result & Partial<Answer>>
  /** What is left to do between the line and the exit. It can't change the verdict. */
  beforeExit(work: (result: Result) => Promise<unknown>): void
}

export interface DriverStart {
  name: SelfTestName
  timeoutMs: number
  load(): Promise<Driver>
  window: BrowserWindow
}

/** Of several drivers, the first to finish ends the run. */
export function createDriverFrame({ printLine, exit, ...given }: DriverNeeds) {
  let isDecided = false

  return async function drive({ name, load, window, ...usual }: DriverStart): Promise<void> {
    const knob = (knobName: string, otherwise = '') =>
      given.env[`TARQUEN_${name}_SMOKE_${knobName}`] || otherwise
    const numberKnob = (knobName: string, otherwise: number) =>
      finiteNumber(Number(knob(knobName, String(otherwise)))) ?? otherwise
    const timeoutMs = numberKnob('TIMEOUT_MS', usual.timeoutMs)
    const lastWork: ((result: Result) => Promise<unknown>)[] = []
    const run: SelfTestRun = {
      ...given,
      window,
      label: `${name.toLowerCase().replaceAll('_', '-')}-smoke`,
      timeoutMs,
      startedAt: Date.now(),
      knob,
      numberKnob,
      inPage: call => window.webContents.executeJavaScript(call(timeoutMs), true).then(asRecord, failureOf),
      beforeExit: work => void lastWork.push(work),
    }

    const result = await load()
      .then(driver => driver(run))
      .catch(failureOf)
    if (isDecided) return
    isDecided = true
    const elapsedMs = result.elapsedMs ?? Date.now() - run.startedAt
    await printLine(`[${run.label}] ${JSON.stringify({ ...result, elapsedMs })}`)
    await Promise.allSettled(lastWork.map(work => work(result)))
    exit(result.ok === true ? 0 : 1)
  }
}

export const failureOf = (error: unknown): Result => ({ ok: false, error: messageOf(error) })

/** A later check can fail a run, but the first complaint is the one that is told. */
export const alsoFailed = (result: Result, error: string): Result => ({
  ...result,
  ok: false,
  error: result.error || error,
})

// biome-ignore lint/suspicious/noExplicitAny: each caller knows what its own script answers
const asRecord = (answer: unknown): any =>
  isRecord(answer) ? answer : failureOf('The page script gave no answer.')
