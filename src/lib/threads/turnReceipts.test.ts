import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { NuvroTurnReceipt } from '../../types'
import { createFileQueue } from '../base/files/fileQueue'
import { createImprovementStatus } from './improvementStatus'
import { createTurnReceipts, safeFilePart } from './turnReceipts'

function setUp(showInternalReceipts = true) {
  const receiptsFolder = join(temporaryFolder(), 'receipts')
  const { queueFileWrite, queueFileOperation } = createFileQueue()
  const [logTelemetry, sendChatEvent] = [vi.fn(), vi.fn(() => true)]
  const receipts = createTurnReceipts({
    receiptsFolder,
    queueFileWrite,
    logTelemetry,
    sendChatEvent,
    showInternalReceipts,
  })
  const saved = async ({ path = '' }: NuvroTurnReceipt) => {
    await queueFileOperation(path, async () => {})
    return JSON.parse(readFileSync(path, 'utf8'))
  }
  const buildImprovementStatus = createImprovementStatus({
    receiptsFolder,
    telemetryFile: 'telemetry.jsonl',
    showInternalReceipts,
    allowTrainingReceipts: false,
    loadLatestLocalCodexImproveReceipt: async () => null,
  })
  return { ...receipts, receiptsFolder, saved, logTelemetry, sendChatEvent, buildImprovementStatus }
}

test.each([
  ['..', 'default'],
  ['.', 'default'],
  [undefined, 'default'],
  ['/home/jo/My shop', '_home_jo_My_shop'],
  ['../projects', '.._projects'],
  ['x'.repeat(130), 'x'.repeat(120)],
])('an id never leads out of its folder: %s', (id, name) => {
  expect(safeFilePart(id)).toBe(name)
})

test('the lane knows its turn better than the engine does', () => {
  const { normalizeTurnReceipt } = setUp()
  const receipt = normalizeTurnReceipt(
    { model: 'a', model_spec: 'b', latency_ms: 0, prompt: 'x'.repeat(8001), success: false, extra: 1 },
    {
      requestId: 'r1',
      latency_ms: 7,
      escalation: { reason: 'too hard', to_model_spec: 'nuvro:max', text: 'x' },
    },
  )
  expect(receipt).toMatchObject({
    schema: 'tarquen.nuvro2.turn_receipt.v1',
    requestId: 'r1',
    model: 'b',
    latency_ms: 0,
    prompt: `${'x'.repeat(8000)}\n[truncated]`,
    status: 'empty_backend_error',
    success: false,
    source: 'nuvro2',
    extra: 1,
  })
  expect(receipt.escalation).toEqual({ reason: '', to_model_spec: 'nuvro:max' })
})

test.each([true, false])(
  'a receipt is written and logged, and shown only where receipts are: %s',
  async shown => {
    const { normalizeTurnReceipt, persistAndEmitReceipt, saved, logTelemetry, sendChatEvent } = setUp(shown)
    const { webContents: page } = fakeWindow()
    const raw = { tool_events: [{ tool: 'Read' }], final: 'Done.' }
    const receipt = persistAndEmitReceipt(
      page,
      'r1',
      normalizeTurnReceipt(raw, { requestId: 'r1', threadId: 't1' }),
    )
    expect(await saved(receipt)).toMatchObject({ ...raw, status: 'ok', path: receipt.path })
    expect(logTelemetry.mock.calls).toEqual([
      ['turn_receipt', expect.objectContaining({ requestId: 'r1', toolCount: 1, filesChanged: 0 })],
    ])
    expect(sendChatEvent).toHaveBeenCalledTimes(shown ? 1 : 0)
  },
)

test('a turn that was cut off leaves a receipt, and all receipts add up', async () => {
  const { persistInterruptedTurnReceipt, receiptsFolder, saved, buildImprovementStatus, ...more } = setUp()
  const draft = {
    schema: 'tarquen.interrupted_turn_receipt.v1',
    requestId: 'projects',
    threadId: '..',
    model: 'a',
  }
  const cutOff = persistInterruptedTurnReceipt(draft)
  expect(cutOff).toMatchObject({
    ...draft,
    status: 'interrupted',
    success: false,
    error: 'Turn interrupted before completion.',
    source: 'active_turn_draft',
    path: join(receiptsFolder, 'default/projects.json'),
  })
  const { persistAndEmitReceipt, normalizeTurnReceipt } = more
  const good = normalizeTurnReceipt(
    { success: true, final: 'Done.', latency_ms: 5 },
    { requestId: 'r2', model: 'a', prompt: 'Do it' },
  )
  await Promise.all([saved(cutOff), saved(persistAndEmitReceipt(fakeWindow().webContents, 'r2', good))])

  const status = await buildImprovementStatus()
  expect(status.totals).toEqual({
    receipts: 2,
    eligible: 1,
    successful: 1,
    failed: 1,
    interrupted: 1,
    budgetExhausted: 0,
  })
  expect(status.models).toEqual([{ model: 'a', count: 2, eligible: 1, avgLatencyMs: 5, avgToolEvents: 0 }])
  expect(status.recent.map(({ requestId }) => requestId).sort()).toEqual(['projects', 'r2'])
  expect(await setUp(false).buildImprovementStatus()).toMatchObject({ enabled: false, dataMode: 'hidden' })
})

test('a turn that was cut off gets its receipt, whatever stands for its prompt', async () => {
  const { persistInterruptedTurnReceipt, saved } = setUp()
  const receipt = persistInterruptedTurnReceipt({ requestId: 'r1', threadId: 't1', prompt: null })
  expect(await saved(receipt)).toMatchObject({ status: 'interrupted', prompt: '' })
})
