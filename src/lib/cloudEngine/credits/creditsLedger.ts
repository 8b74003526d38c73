/** Credits spent on this computer, a line for each spend. Whoever spends writes it down first and tells of success after. */
import { closeSync, mkdirSync, openSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { appendJsonLinesSync, parseJsonLines } from '../../base/files/jsonLinesFile'
import { type Fields, finiteNumber, recordOf, trimmedTextOf } from '../../base/json/fields'

export interface Spend {
  ts: number
  app: string
  action: string
  credits: number
  /** Its `taskId` or `task_id` ties the spend to a task. */
  meta: Fields
}

export interface CreditsLedgerNeeds {
  env: NodeJS.ProcessEnv
  dataFolder: string
  now?: () => number
}

export function createCreditsLedger({ env, dataFolder, now = Date.now }: CreditsLedgerNeeds) {
  const ledgerFile = env.TARQUEN_CREDITS_LEDGER_PATH || join(dataFolder, 'credits-ledger.jsonl')
  const telemetryFile = env.TARQUEN_TELEMETRY_PATH || join(dataFolder, 'telemetry.jsonl')

  return {
    ledgerFile,

    /** On the disk when it returns. When it throws, the spend must not be told as done. */
    appendSpend(given: Partial<Record<Exclude<keyof Spend, 'ts'>, unknown>>): Spend {
      const [app, action] = [trimmedTextOf(given.app), trimmedTextOf(given.action)]
      const credits = finiteNumber(given.credits) ?? 0
      if (!app) throw new TypeError('credits spend requires app')
      if (!action) throw new TypeError('credits spend requires action')
      if (credits <= 0) throw new TypeError('credits spend requires positive credits')
      const [ts, spent] = [now(), { app, action, credits, meta: recordOf(given.meta) }]
      // A spend that can't be logged never reaches the ledger.
      for (const file of [ledgerFile, telemetryFile]) checkWritable(file)
      appendJsonLinesSync(ledgerFile, [{ ts, ...spent }])
      appendJsonLinesSync(telemetryFile, [{ ts, kind: 'credits_spend', ...spent }])
      return { ts, ...spent }
    },

    /** Credits by app. A damaged line hides no other. */
    getBalanceSummary(): Record<string, number> {
      const totals = new Map<string, number>()
      for (const line of parseJsonLines(readLedger(ledgerFile))) {
        const [app, credits] = [trimmedTextOf(line.app), finiteNumber(line.credits)]
        if (app && credits !== null) totals.set(app, (totals.get(app) ?? 0) + credits)
      }
      return Object.fromEntries(totals)
    },
  }
}

function checkWritable(file: string): void {
  mkdirSync(dirname(file), { recursive: true })
  closeSync(openSync(file, 'a'))
}

function readLedger(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    return ifMissing(error) ?? ''
  }
}
