import { recordOf, textOf } from '../base/json/fields'

/** A receipt of the application's own script. The command-line tool's loop writes receipts of another shape. */
export const isOperateReceipt = (receipt: unknown): boolean =>
  textOf(recordOf(receipt).schema).startsWith('nuvro.member_operate.')
