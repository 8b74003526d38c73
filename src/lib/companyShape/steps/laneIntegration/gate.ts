/** The conditions before any command runs for a lane: a valid, fresh preflight, a stable master, open pull requests. */
import { type Fields, recordOf } from '../../../base/json/fields'
import { buildCompanyShapeStatus } from '../../packet/buildStatus'
import { present } from '../../packet/wording'
import { resolveReceiptFilePath } from '../../receipts/discovery'
import { text } from '../../receipts/summaryFields'
import { readRecord } from '../frame/receiptFiles'
import type { StepRun } from '../frame/step'
import { type GateFacts, gateFactsOf } from '../laneFacts'
import { notOpenBlocker, wrongTargetBlocker } from '../preflight/pullRequests'

export interface Context {
  gate: GateFacts
  /** Empty if it can't be read. */
  preflight: Fields
  /** The file that the preflight must name as its own. */
  preflightPath: string | null
  /** The preflight that the receipt names. */
  preflightReceipt: string | null
}

export async function loadLiveContext({ root, given, now }: StepRun): Promise<Context> {
  const gate = gateFactsOf(await buildCompanyShapeStatus(root, now()))
  const preflightPath = given.path('--preflight-receipt') ?? gate.preflightPath
  const preflight = (await readRecord(resolveReceiptFilePath(root, preflightPath))) ?? {}
  return { gate, preflight, preflightPath, preflightReceipt: preflightPath }
}

export function fixtureContext({ given }: StepRun, fixture: Fields): Context {
  const gate = gateFactsOf(fixture.status)
  const preflight = recordOf(fixture.preflight)
  return {
    gate,
    preflight,
    preflightPath: given.path('--preflight-receipt') ?? gate.preflightPath,
    preflightReceipt: text(fixture.preflightPath) ?? gate.preflightPath ?? text(preflight.receiptPath),
  }
}

export function buildBlockers(
  root: string,
  { gate, preflight, preflightPath }: Context,
  lanePrs: Fields[],
  givenTarget: string | null,
): string[] {
  const declared = resolveReceiptFilePath(root, preflight.receiptPath || preflight.path)
  const churn = gate.backendMasterChurn
  return present(
    !preflightPath && 'missing latest preflight receipt',
    !declared && 'latest preflight receiptPath is required',
    declared &&
      declared !== resolveReceiptFilePath(root, preflightPath) &&
      'latest preflight receiptPath must match the provided receipt file',
    !text(preflight.backendMasterSha) && 'missing latest preflight backend master SHA',
    // A target that a person names isn't checked.
    ...(givenTarget
      ? []
      : [
          !text(preflight.backendMasterSha) && 'missing target backend master SHA',
          !gate.preflightFreshness?.isFresh && 'latest preflight receipt is not fresh',
          churn?.latestBackendMasterSha &&
            !churn.latestRepeatedAcrossPreflights &&
            'latest backend master has not repeated across preflight receipts',
        ]),
    ...lanePrs.flatMap(pr => [
      notOpenBlocker(pr),
      wrongTargetBlocker(pr),
      !pr.headSha && `PR #${pr.number} is missing head SHA`,
    ]),
  )
}
