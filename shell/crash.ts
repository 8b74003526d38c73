/** Why a page's process has ended, in the words of the shell's API. */
export interface RenderProcessGoneDetails {
  reason:
    | 'clean-exit'
    | 'abnormal-exit'
    | 'killed'
    | 'crashed'
    | 'oom'
    | 'launch-failed'
    | 'integrity-failure'
    | 'memory-eviction'
  exitCode: number
}

const REASONS: Record<string, RenderProcessGoneDetails['reason']> = {
  normal: 'clean-exit',
  abnormal: 'abnormal-exit',
  killed: 'killed',
  crashed: 'crashed',
  oom: 'oom',
  'failed to launch': 'launch-failed',
  'integrity failure': 'integrity-failure',
  'evicted for memory': 'memory-eviction',
}

export const goneDetails = (status: string, exitCode: number): RenderProcessGoneDetails => ({
  reason: REASONS[status] ?? 'crashed',
  exitCode,
})
