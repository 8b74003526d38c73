import type { ProcessCapture } from '../base/process/runProcessCapture'

const LONGEST = 500

/** What the check of an engine's program tells the person: the first line that it printed. */
export function firstOutputLine(
  { stdout, stderr }: Pick<ProcessCapture, 'stdout' | 'stderr'>,
  fallback: string,
): string {
  const lines = `${stdout}\n${stderr}`.split('\n').map(line => line.trim())
  return (lines.find(Boolean) ?? fallback).slice(0, LONGEST)
}
