import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createTelemetryLog } from './telemetryLog'

const logIn = (agentRun: boolean) => {
  const filePath = join(temporaryFolder(), 'data/telemetry.jsonl')
  const log = createTelemetryLog({ filePath, agentRun, now: () => 5, ...createFileQueue() })
  return { ...log, text: () => readFileSync(filePath, 'utf8') }
}

test('an event is one line that tells when, what and, in an agent copy, by whom', async () => {
  const { logTelemetry, rawEmitBootTelemetry, text } = logIn(true)
  logTelemetry('turn_end', { ok: true, note: 'two\nlines', status: undefined })
  rawEmitBootTelemetry('boot_start', { version: '1.0.0' })
  expect(text()).toBe(
    '{"ts":5,"kind":"turn_end","ok":true,"note":"two\\nlines","agentRun":true}\n' +
      '{"ts":5,"kind":"boot_start","version":"1.0.0","agentRun":true}\n',
  )
})

test('an event that has no JSON form is left out, and the caller never knows', () => {
  const { logTelemetry, telemetryWriter, text } = logIn(false)
  const circle: Record<string, unknown> = {}
  circle.itself = circle
  logTelemetry('broken', circle)
  logTelemetry('broken', { size: 1n })
  logTelemetry('whole')
  telemetryWriter.flushSync()
  expect(text()).toBe('{"ts":5,"kind":"whole"}\n')
})
