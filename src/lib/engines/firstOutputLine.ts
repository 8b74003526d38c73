import type { ProcessCapture } from '../base/process/runProcessCapture'

const LONGEST = 500

/** What the check of an engine's program tells the person: the first line that it printed, or that it took too long. */
export function firstOutputLine(
  { stdout, stderr, timedOut, error }: Pick<ProcessCapture, 'stdout' | 'stderr' | 'timedOut' | 'error'>,
  fallback: string,
): string {
  const lines = `${stdout}\n${stderr}`.split('\n').map(line => line.trim())
  return (lines.find(Boolean) ?? (timedOut ? error : fallback)).slice(0, LONGEST)
}
