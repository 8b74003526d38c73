import { REPRO_TEST_FOLDER } from '../../pains/productScore/keepPolicy'

const MEASUREMENT_WORD = /\b(logTelemetry|markTurnEnd|telemetry)\b|\b(agentRun|exitCode|aborted)\s*:/
const FILE_NAME = /^(?:\+\+\+|---) "?[ab]\/(.*?)"?\t?$/
const CHANGED_LINE = /^[+-](?![+-])/

/**
 * The first line of a diff that changes how a score line is counted, with its file; else null. Calling a stopped chat
 * a success would move the number and help nobody.
 */
export function measurementEdit(diff: string): string | null {
  let file = ''
  let isInHeader = true
  for (const line of diff.split('\n')) {
    if (line.startsWith('diff --git ')) isInHeader = true
    else if (line.startsWith('@@')) isInHeader = false
    // Only a header names a file: an added line can be made to look like one.
    else if (isInHeader) file = FILE_NAME.exec(line)?.[1] ?? file
    else if (CHANGED_LINE.test(line) && !file.startsWith(REPRO_TEST_FOLDER) && MEASUREMENT_WORD.test(line))
      return `${file}: ${line.slice(0, 160)}`
  }
  return null
}
