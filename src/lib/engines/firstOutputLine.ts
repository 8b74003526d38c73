import type { ProcessCapture } from '../base/process/runProcessCapture'

const LONGEST = 500

/** What the check of an engine's program tells the person: that it took too long, or the first line that it printed. */
export function firstOutputLine(
  { stdout, stderr, timedOut, error }: Pick<ProcessCapture, 'stdout' | 'stderr' | 'timedOut' | 'error'>,
  fallback: string,
): string {
  const lines = `${stdout}\n${stderr}`.split('\n').map(line => line.trim())
  return (timedOut ? error : (lines.find(Boolean) ?? fallback)).slice(0, LONGEST)
}
