/** A step relies on another step's receipt file, not on its output. */
import type { Fields } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { present } from '../../packet/wording'
import { resolveReceiptFilePath } from '../../receipts/discovery'
import { text } from '../../receipts/summaryFields'
import type { ChildRun } from './programs'
import { readRecord, receiptSchema } from './receiptFiles'

export interface ChildAnswer extends ChildRun {
  /** From the receipt file if that could be read, else from the output. */
  packet: Fields | null
  receiptFileVerified: boolean
  receiptFileBlockers: string[]
}

/** `label` starts each blocker; `kind` is the step that has run. */
export async function checkChildReceipt(
  root: string,
  label: string,
  kind: string,
  child: ChildRun,
): Promise<ChildAnswer> {
  const { printed } = child
  const path = resolveReceiptFilePath(root, printed?.receiptPath)
  if (!path) return answerOf(child, printed, [`${label} receiptPath is required`])
  const file = await readRecord(path)
  if (!file) return answerOf(child, printed, [`${label} receipt file is missing or unreadable`])
  const schema = receiptSchema(kind)
  const blockers = present(
    resolveReceiptFilePath(root, file.receiptPath) !== path &&
      `${label} receiptPath must match the generated receipt file`,
    file.schema !== schema && `${label} schema must be ${schema}`,
    printed?.schema &&
      file.schema &&
      printed.schema !== file.schema &&
      `${label} stdout schema must match the generated receipt file`,
  )
  return answerOf(child, file, blockers)
}

/** For dry runs and fixtures, which leave no file to check. */
export const takeAsPrinted = (child: ChildRun): ChildAnswer => answerOf(child, child.printed, [])

/** Replaces a real run. */
export const fixtureChild = (name: string, status: number, packet: unknown): ChildRun => ({
  command: `fixture:${name}`,
  status,
  stdout: '',
  stderr: '',
  printed: isRecord(packet) ? packet : null,
})

/** The step has ended as ready or held, and with a packet. */
export const hasAnswered = ({ status, packet }: ChildAnswer): boolean =>
  (status === 0 || status === 2) && packet !== null

/** Also true only if the receipt file has passed its check. */
export const isSound = (answer: ChildAnswer): boolean => hasAnswered(answer) && answer.receiptFileVerified

/** What a receipt records about its child's receipt. */
export const receiptFileFields = ({ packet, receiptFileVerified, receiptFileBlockers }: ChildAnswer) => ({
  receiptPath: text(packet?.receiptPath),
  receiptFileVerified,
  receiptFileBlockers,
})

const answerOf = (child: ChildRun, packet: Fields | null, receiptFileBlockers: string[]): ChildAnswer => ({
  ...child,
  packet,
  receiptFileVerified: packet !== null && receiptFileBlockers.length === 0,
  receiptFileBlockers,
})
