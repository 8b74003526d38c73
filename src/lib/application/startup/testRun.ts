/**
 * Agents and self-tests start copies of the application on the computer that a person works at. Here is decided
 * whether this launch is such a copy, whether it has to stay out of sight, and whether it may run at all.
 */
import { tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { type AgentRun, detectAgentRun, isSignalOn } from '../../telemetry/agentRun'
import { namesSelfTestFolder, userDataSwitch } from './explicitUserData'

export interface Launch {
  /** The folder that the application's main code runs from. */
  appPath: string
  env: NodeJS.ProcessEnv
  argv: readonly string[]
  platform: NodeJS.Platform
  tempDir?: string
}

export interface TestRun {
  testRun: boolean
  /** What gave it away; empty for a person's own launch. */
  reason: AgentRun['reason'] | 'background-window' | 'smoke-user-data' | 'temp-user-data'
}

export function detectTestRun(launch: Launch): TestRun {
  const reason = testRunReason(launch)
  return { testRun: reason !== '', reason }
}

function testRunReason({ appPath, env, argv, tempDir = tmpdir() }: Launch): TestRun['reason'] {
  // "0" there keeps a copy's telemetry unmarked. It never turns a test copy into a visible one.
  const { TARQUEN_AGENT_RUN: declared, ...otherSigns } = env
  if (isSignalOn(declared)) return 'explicit'
  const { reason } = detectAgentRun({ appPath, env: otherSigns })
  if (reason) return reason
  if (isSignalOn(env.TARQUEN_BACKGROUND_WINDOW)) return 'background-window'
  if (namesSelfTestFolder(env)) return 'smoke-user-data'
  const folders = [userDataSwitch(argv), env.TARQUEN_USER_DATA_DIR]
  return folders.some(folder => isUnderTemp(folder, tempDir)) ? 'temp-user-data' : ''
}

const TEMPORARY_FOLDERS = ['/tmp', '/private/tmp', '/var/folders', '/private/var/folders']

export function isUnderTemp(folder: string | undefined, tempDir: string): boolean {
  const named = folder?.trim()
  return !!named && [tempDir, ...TEMPORARY_FOLDERS].some(root => pathIsUnder(resolve(named), root))
}

export interface InvisibleDecision extends TestRun {
  visibleOptIn: boolean
  hidden: boolean
}

export function decideInvisible(launch: Launch): InvisibleDecision {
  const { testRun, reason } = detectTestRun(launch)
  const visibleOptIn = isSignalOn(launch.env.TARQUEN_TEST_VISIBLE)
  return { testRun, reason, visibleOptIn, hidden: testRun && !visibleOptIn }
}

export interface BootExit {
  exit: boolean
  reason: TestRun['reason']
  /** A test copy that was started on purpose. */
  allowed?: true
}

/** macOS shows a dock icon and may move the focus before a copy can hide, so there it has to leave at once. */
export function decideBootExit(launch: Launch): BootExit {
  const { testRun, reason } = detectTestRun(launch)
  if (launch.platform !== 'darwin' || !testRun) return { exit: false, reason: '' }
  if (launch.env.TARQUEN_ALLOW_APP_LAUNCH?.trim() === '1') return { exit: false, reason, allowed: true }
  return { exit: true, reason }
}

export interface BootExitNeeds extends Launch {
  exit?: (code: number) => void
  printLine?: (line: string) => void
}

export function exitTestRunBeforeWindow({
  exit = process.exit,
  printLine = console.log,
  ...launch
}: BootExitNeeds): BootExit {
  const decision = decideBootExit(launch)
  if (decision.exit) {
    printLine(
      `Nuvro test copy (${decision.reason}) quit before any window: tests that open the app run in the no-screen lane, TARQUEN_ALLOW_APP_LAUNCH=1 runs one on purpose.`,
    )
    exit(0)
  }
  return decision
}
