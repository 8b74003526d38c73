/**
 * A receipt's summary is defined by a table: the name of each field, and how to read it. It always has all fields, in
 * that order, whatever the receipt contains.
 */
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

type Reader<Result = unknown> = (field: unknown, source: Fields) => Result
/** Reads a record or a list of records inside the receipt. */
type Detail<Result = unknown> = Reader<Result> & { isDetail: true }
type Shape = Record<string, Reader>

export type Summary<Of extends Shape> = { [Name in keyof Of]: ReturnType<Of[Name]> }

export const flag = (field: unknown): boolean => Boolean(field)
/** Null for a missing flag, which must not look like "no". */
export const verdict = (field: unknown): boolean | null => (typeof field === 'boolean' ? field : null)
export const text = (field: unknown): string | null => textOf(field) || null
/** Keeps 0, false and empty texts. */
export const value = (field: unknown): unknown => field ?? null
export const list = (field: unknown): unknown[] => listOf(field)
export const record = (field: unknown): Fields | null => (isRecord(field) ? field : null)

/** Several fields with the same reader. */
const several =
  <Read extends Reader>(read: Read) =>
  <Name extends string>(...names: Name[]) =>
    Object.fromEntries(names.map(name => [name, read])) as Record<Name, Read>

export const flags = several(flag)
export const verdicts = several(verdict)
export const texts = several(text)
export const values = several(value)
export const lists = several(list)
export const records = several(record)

export const RECEIPT_HEAD = texts('schema', 'generatedAt', 'receiptPath')

export function summarize<Of extends Shape>(shape: Of, from: unknown): Summary<Of> {
  const source = recordOf(from)
  const fields = Object.entries(shape).map(([name, read]) => [name, read(source[name], source)])
  return Object.fromEntries(fields)
}

/** Null if there is nothing to summarize. */
export const summarizer =
  <Of extends Shape>(shape: Of) =>
  (from: unknown): Summary<Of> | null =>
    isRecord(from) ? summarize(shape, from) : null

export const nested = <Of extends Shape>(shape: Of) => detail(summarizer(shape))

export const entries = <Of extends Shape>(shape: Of) =>
  detail(field => listOf(field).map(entry => summarize(shape, entry)))

/** For a field with another name or a deeper path in the receipt: `at('executionPlan.approved', flag)`. */
export const at =
  <Result>(path: string, read: Reader<Result>): Reader<Result> =>
  (_, source) =>
    read(
      path.split('.').reduce<unknown>((holder, name) => recordOf(holder)[name], source),
      source,
    )

/** Fields inside the receipt's block of this name. */
export const inBlock = <Of extends Shape>(block: string, shape: Of) =>
  Object.fromEntries(Object.entries(shape).map(([name, read]) => [name, at(`${block}.${name}`, read)])) as Of

/** The summary of a missing receipt: the `known` fields, all other plain fields empty, and no details. */
export function blankSummary<Of extends Shape>(shape: Of, known: Fields) {
  const plain = Object.entries(shape).filter(([, read]) => !('isDetail' in read))
  return summarize(Object.fromEntries(plain), known) as {
    [Name in keyof Of as Of[Name] extends Detail ? never : Name]: ReturnType<Of[Name]>
  }
}

export const detail = <Result>(read: Reader<Result>): Detail<Result> =>
  Object.assign(read, { isDetail: true as const })
