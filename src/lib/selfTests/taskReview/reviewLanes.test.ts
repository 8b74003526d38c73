import { expect, test } from 'vitest'
import { tally } from '../frame/check'
import { type ReviewLanes, reviewLaneChecks } from './reviewLanes'

const lane = (id: string, safe = 'true', label = id) => ({ id, safe, label, title: null, rect: null })

test.each([
  ['"all" is no lane of its own', [lane('all')], ['capability-lanes-present', 'expected-lanes-rendered']],
  ['a lane is safe or not, nothing else', [lane('needs-agent', 'yes')], ['safe-attrs-present']],
  ['a lane has a name', [lane('needs-agent', 'false', '')], ['labels-present']],
])('%s', (_story, lanes, criticalFailed) => {
  const seen: ReviewLanes = {
    mode: 'review',
    lanes,
    isStripVisible: true,
    widths: { documentWidth: 900, viewportWidth: 900 },
    bodyExcerpt: '',
    rects: { surface: null, lanesRoot: null, viewport: { width: 900, height: 600 } },
  }
  expect(tally(reviewLaneChecks(seen, ['needs-agent']))).toMatchObject({ ok: false, criticalFailed })
})
