/** For self-tests whose page script collects facts, which are then judged by a list of checks. */
import { listOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { type Check, criticalCheck } from './check'
import type { Result, SelfTestRun } from './driver'
import keepingStack from './inspect.page.js?raw'
import { pageCode } from './pageCode'
import screen from './screen.page.js?raw'
import { isNonBlank, type Screenshot } from './screenshot'

export interface ScriptFailure {
  message: string
  /** The message, if there is no stack. */
  stack: string
}

export type Inspection<Facts> = { facts: Facts; failure?: never } | { facts?: never; failure: ScriptFailure }

/**
 * Calls an async function of these files, which may use `screen.page.js`. If it throws, returns the stack for the
 * receipt.
 */
export async function inspect<Facts>(
  run: SelfTestRun,
  files: string[],
  name: string,
  ...args: unknown[]
): Promise<Inspection<Facts>> {
  const call = pageCode(keepingStack, screen, ...files)(`keepingStack(${name})`, ...args)
  const { facts, error: message = '', stack } = await run.inPage<{ facts: Facts; stack: string }>(call)
  return facts ? { facts } : { failure: { message, stack: stack || message } }
}

/** Returns the result of a script that judges by itself. */
export const verdictOf = ({ facts, failure }: Inspection<Result>): Result =>
  facts ?? { ok: false, error: failure.stack, bodyExcerpt: '' }

export const failedScriptCheck = ({ stack }: ScriptFailure): Check =>
  criticalCheck('execute-js', false, stack)

export const screenshotCheck = (screenshot: Screenshot): Check =>
  criticalCheck(
    'screenshot-nonblank',
    isNonBlank(screenshot),
    screenshot.ok ? JSON.stringify(screenshot.metrics) : screenshot.error,
  )

/** Reads a setting as a JSON list. Anything else counts as empty. */
export const textsInKnob = (knob = ''): string[] => listOf(jsonOf(knob)).map(String)
