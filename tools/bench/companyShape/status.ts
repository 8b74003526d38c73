import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { FEEDBACK_LANE_SEQUENCE } from '../../../src/lib/companyShape/lanes'
import { buildCompanyShapeStatus } from '../../../src/lib/companyShape/packet/buildStatus'
import { receiptPrefix } from '../../../src/lib/companyShape/receipts/discovery'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const receiptCount = 10_000
const kinds = [
  ...['preflight', 'stability', 'approval-handoff', 'gate-refresh', 'refresh-lanes', 'lane-ask-bundle'],
  ...FEEDBACK_LANE_SEQUENCE.map(lane => `lane-packet-${lane}`),
]

/** Measures a request that the team hub makes when it opens, and then every minute. */
export const measure: Measure = () =>
  withHome(async root => {
    mkdirSync(join(root, 'nuvro/runs'), { recursive: true })
    for (let number = 0; number < receiptCount; number++) {
      const receiptPath = join(
        root,
        'nuvro/runs',
        `${receiptPrefix(kinds[number % kinds.length]!)}${number}.json`,
      )
      writeFileSync(receiptPath, JSON.stringify({ receiptPath, generatedAt: new Date() }))
    }
    const runs: number[] = []
    while (runs.length < 7) {
      const start = performance.now()
      const { approvalFreshness } = await buildCompanyShapeStatus(root)
      runs.push(performance.now() - start)
      if (!approvalFreshness.latestPreflight) throw new Error('The receipts were not found.')
    }
    return [{ name: 'The company-shape status over 10,000 receipts', unit: 'ms', runs, aim: 300 }]
  })
