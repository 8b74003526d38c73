import { relative } from 'node:path'
import { textOf } from '../../../base/json/fields'
import type { BoundedRuns } from '../../../teamHub/loop/control/boundedRuns'
import type { DurationRuns } from '../../../teamHub/loop/control/durationRuns'
import type { PauseSwitch } from '../../../teamHub/loop/control/pauseSwitch'
import { fail } from '../outcome'
import { asText } from '../words'

/** What spoken actions use of a project's loop. */
export interface TeamLoop {
  pauseSwitch: PauseSwitch
  boundedRuns: BoundedRuns
  durationRuns: DurationRuns
  safeProjectPathAsync(path: string): Promise<string | null>
  hasAutonomyPolicyConfirmation(payload: unknown, scope: 'voice-orchestration-execute'): boolean
}

export const knownProject = async (loop: TeamLoop, projectPath: unknown, doing: string): Promise<string> =>
  (await loop.safeProjectPathAsync(asText(projectPath))) ??
  fail(`Select a known local project before ${doing}.`)

/** Relative to `root` if it lies inside. */
export function relativeVoiceReceiptPath(root: string, receiptPath: unknown): string | null {
  const path = textOf(receiptPath)
  if (!path) return null
  const way = relative(root, path)
  return way && !way.startsWith('..') ? way : path
}
