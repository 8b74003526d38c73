/** What a self-test's driver gets, and how its result becomes one line of output and the exit code. */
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

/** Returns the content of the output line. The frame adds `elapsedMs`, and reports a thrown error as a failure. */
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
  /** The variable `TARQUEN_<self-test>_SMOKE_<name>`, or `otherwise` if it is empty. */
  knob(name: string, otherwise?: string): string
  numberKnob(name: string, otherwise: number): number
  /** Each call has the full time limit. If the script throws or its page disappears, the result is a failure. */
  inPage<Answer extends Fields = Fields>(call: PageCall): Promise<Result & Partial<Answer>>
  /** Work between the output and the exit. It can't change the result. */
  beforeExit(work: (result: Result) => Promise<unknown>): void
}

export interface DriverStart {
  name: SelfTestName
  timeoutMs: number
  load(): Promise<Driver>
  window: BrowserWindow
}

/** If there are several drivers, the first to finish ends the run. */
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

/** A later check can fail a run, but the first error is the one reported. */
export const alsoFailed = (result: Result, error: string): Result => ({
  ...result,
  ok: false,
  error: result.error || error,
})

// biome-ignore lint/suspicious/noExplicitAny: each caller knows what its own script answers
const asRecord = (answer: unknown): any =>
  isRecord(answer) ? answer : failureOf('The page script gave no answer.')
