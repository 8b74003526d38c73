import { join } from 'node:path'

/** The files of `pain/` in the data folder, which all copies of the application share. */
export function painFiles(dataFolder: string) {
  const file = (name: string) => join(dataFolder, 'pain', name)
  return {
    report: file('latest.json'),
    /** One line for every report and every step of a handoff. */
    history: file('history.jsonl'),
    sweeps: file('gates.jsonl'),
    checks: file('gate-checks.jsonl'),
    sweepLock: file('gates.lock'),
    handoffs: file('handoffs.json'),
    handoffLock: file('handoffs.lock'),
  }
}
