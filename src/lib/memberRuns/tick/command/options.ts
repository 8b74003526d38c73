import { KEEP_WORKING_MAX_WALL_SECONDS } from '../../alwaysOn/policy'
import type { CommandLine } from './commandLine'

const DEFAULT_WALL_SECONDS = 900
/** A timer that is set for longer fires at once. */
const LONGEST_WALL_SECONDS = 2_000_000

export type OperateOptions = ReturnType<typeof readOptions>

/** All that a tick is told but its engine and model. Each lane knows its own variables and where to look for its program. */
export function readOptions({ has, value }: CommandLine, env: NodeJS.ProcessEnv) {
  const keepWorking = has('--keep-working')
  const wall = Math.min(Number(value('--max-wall')), LONGEST_WALL_SECONDS)
  const defaultWall = keepWorking ? KEEP_WORKING_MAX_WALL_SECONDS : DEFAULT_WALL_SECONDS
  return {
    execute: has('--execute'),
    confirmed: has('--confirm-autonomy-policy') || env.MEMBER_OPERATE_AUTONOMY_CONFIRMED === '1',
    liveProof: has('--live-proof'),
    keepWorking,
    force: has('--force'),
    noPrime: has('--no-prime'),
    json: has('--json'),
    maxWallSeconds: wall > 0 ? wall : defaultWall,
    receiptPath: value('--receipt'),
    handoffFile: value('--handoff-file'),
    namesModel: value('--model') !== undefined,
    namesCodexModel: value('--codex-model') !== undefined,
    permissionMode: value('--permission-mode') || 'bypassPermissions',
    devinPermissionMode:
      value('--devin-permission-mode') || env.TARQUEN_MEMBER_OPERATE_DEVIN_PERMISSION_MODE || 'dangerous',
    nuvroBin: value('--nuvro-bin') || env.NUVRO_BIN || env.NUVRO_CLI_BIN,
    claudeBin: value('--claude-bin'),
    agyBin: value('--agy-bin') || env.TARQUEN_ANTIGRAVITY_BIN || env.TARQUEN_AGY_BIN,
    grokBin: value('--grok-bin'),
    codexBin: value('--codex-bin'),
    devinBin: value('--devin-bin'),
    qvBin: value('--qv-bin'),
  }
}
