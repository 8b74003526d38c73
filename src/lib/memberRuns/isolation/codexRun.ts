/**
 * One run of Codex in its own sandbox. On a Mac the team's loop works in isolation, a sandbox too, and the system allows
 * none within another: Codex could run no command there. So from inside, it is asked for outside (`outside.ts`).
 */
import { scriptPathIn } from '../../base/process/scriptLauncher'
import type { LaneContext } from '../lanes/lane'

/** In any of them, no command reaches the person's desktop. */
export const CODEX_SANDBOXES = ['read-only', 'workspace-write'] as const

export interface CodexRun {
  model: string
  effort?: string
  sandbox: (typeof CODEX_SANDBOXES)[number]
  /** Where it works, which is all that it may write. */
  cwd: string
  /** It prints one event a line, not only its answer. */
  tellsEvents?: boolean
  skipsGitCheck?: boolean
}

/** Where a program in isolation finds who starts things outside. */
export const OUTSIDE = 'NUVRO_BACKGROUND_OUTSIDE'

/** It reads the prompt from its input. */
export const codexArguments = (run: CodexRun, ...more: string[]): string[] => [
  ...['exec', '--ephemeral', ...(run.tellsEvents ? ['--json'] : []), ...more],
  ...['-m', run.model, ...(run.effort ? ['-c', `model_reasoning_effort="${run.effort}"`] : [])],
  ...['-s', run.sandbox, '-C', run.cwd, ...(run.skipsGitCheck ? ['--skip-git-repo-check'] : []), '-'],
]

/** `more` is left out in isolation: whoever starts Codex outside of it sets stricter limits. */
export const sandboxedCodexWords = (
  { env, appPath }: Pick<LaneContext, 'env' | 'appPath'>,
  codexBin: string,
  run: CodexRun,
  ...more: string[]
): string[] =>
  env[OUTSIDE]
    ? [process.execPath, scriptPathIn(appPath, 'codex-outside'), JSON.stringify(run)]
    : [codexBin, ...codexArguments(run, ...more)]
