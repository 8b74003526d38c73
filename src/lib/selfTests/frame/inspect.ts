/** For the self-tests that let a page script gather facts, and then judge them by a list of checks. */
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
  /** The message, where there is no stack. */
  stack: string
}

export type Inspection<Facts> = { facts: Facts; failure?: never } | { facts?: never; failure: ScriptFailure }

/**
 * Calls an async function of these files, which may use `screen.page.js`. Of one that throws it keeps the stack, for the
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

/** For a script that gives the verdict itself. */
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

/** A knob that holds a JSON list. Anything else is an empty one. */
export const textsInKnob = (knob = ''): string[] => listOf(jsonOf(knob)).map(String)
