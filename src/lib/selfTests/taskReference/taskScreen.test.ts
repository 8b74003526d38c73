import { expect, test } from 'vitest'
import { tally } from '../frame/check'
import { type TaskScreen, taskScreenChecks } from './taskScreen'

const rect = { left: 0, top: 0, right: 900, bottom: 600, width: 900, height: 600 }
const plan: TaskScreen = {
  text: 'Raw task 01J9ZQ4V Next Proof',
  refs: ['GAR-1', 'GAR-2'],
  hasTabs: true,
  surface: rect,
  workbench: { rect, isVisible: true },
  reviewCard: { rect: null, isVisible: false },
  hasReceiptAndThread: true,
  healthErrors: null,
  overflowing: [],
  widths: { documentWidth: 902, viewportWidth: 900 },
  viewport: rect,
}

test.each<[string, Partial<TaskScreen>, string[]]>([
  ['a label that is cut off is only noted', { overflowing: ['Get it done'] }, []],
  ['one reference is not enough', { refs: ['GAR-1'] }, ['semantic-refs-visible']],
  ['a whole raw id', { text: `${plan.text} 01J9ZQ4V8K3M5N7P2R6T0W1XYZ` }, ['raw-ulids-hidden']],
  ['tasks that could not be read', { healthErrors: 2 }, ['task-health-zero']],
  ['3 px too wide', { widths: { documentWidth: 903, viewportWidth: 900 } }, ['no-horizontal-overflow']],
])('%s', (_story, change, criticalFailed) => {
  const checks = taskScreenChecks('plan', { ...plan, ...change }, ['GAR-1', 'GAR-2'])
  expect(tally(checks)).toMatchObject({ ok: criticalFailed.length === 0, criticalFailed })
})
