/** `acp-test-now [--json] [--write] [--state-dir <folder>] [--output <path>]`: which agents can be tested now, and how. */
import { resolve } from 'node:path'
import {
  readReceipt,
  receiptPathIn,
  stateFolderOf,
  writeGateReceipt,
} from '../src/lib/engines/acp/gates/stateFiles'
import { buildTestNowReport, testNowGuide } from '../src/lib/engines/acp/gates/testNowReport'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args }) => {
  /** A flag without a value keeps its default. */
  function pathAfter(flag: string): string | undefined {
    const value = args.includes(flag) && args[args.indexOf(flag) + 1]
    return value && !value.startsWith('--') ? resolve(value) : undefined
  }

  const stateDir = pathAfter('--state-dir') ?? stateFolderOf(process.cwd())
  const isWriting = args.includes('--write') || args.includes('--output')
  const outputPath = isWriting ? (pathAfter('--output') ?? receiptPathIn(stateDir, 'test-now')) : null
  const report = buildTestNowReport({
    brief: await readReceipt(receiptPathIn(stateDir, 'approval-brief')),
    next: await readReceipt(receiptPathIn(stateDir, 'approval-next')),
    stateDir,
    outputPath,
  })
  if (outputPath) await writeGateReceipt(outputPath, report)
  console.log(args.includes('--json') ? JSON.stringify(report, null, 2) : testNowGuide(report))
  return report.ok ? 0 : 1
})
