/** A cloud computer's answers as a model reads them. Its versions don't agree on the names of fields. */
import { messageOf } from '../../base/errors'
import { recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { cutText, truncate } from '../../base/text/plainText'

const MAX_TEXT_CHARS = 60_000

const FAILURES = new Map<unknown, string>([
  [401, 'Nuvro sign-in expired. Sign in again in the app.'],
  [403, 'This Nuvro account is not allowed to do that on this cloud computer.'],
  [404, 'Not found on the cloud computer.'],
  [409, 'The cloud computer is not running yet. Try again in a minute.'],
])

export function commandText(answer: unknown): string {
  if (!isRecord(answer)) return textOf(answer)
  const { stdout, output, result, stderr, exit_code, exitCode, returncode, code } = answer
  const printed = stdout ?? output ?? result
  if ((printed ?? stderr ?? null) === null) return asJson(answer)
  const [out, errors] = [printed, stderr].map(text => String(text ?? '').trimEnd())
  const status = exit_code ?? exitCode ?? returncode ?? code ?? 0
  const parts = [out, errors && `stderr:\n${errors}`, status !== 0 && `exit code ${status}`]
  return parts.filter(Boolean).join('\n') || '(no output)'
}

export function fileText(answer: unknown): string {
  const { content, text, file } = recordOf(answer)
  return (
    [answer, content, text, recordOf(file).content].find(found => typeof found === 'string') ?? asJson(answer)
  )
}

export function listingText(answer: unknown): string {
  const { files, entries, items } = recordOf(answer)
  const rows = [answer, files, entries, items].find(Array.isArray)
  if (!rows) return asJson(answer)
  return rows.map(nameOf).filter(Boolean).join('\n') || '(empty)'
}

export const cutAnswer = (text: string): string =>
  truncate(text, MAX_TEXT_CHARS, `\n[cut: ${text.length - MAX_TEXT_CHARS} more characters]`)

export const plainError = (error: unknown): string =>
  FAILURES.get(recordOf(error).statusCode) ??
  cutText(messageOf(error, 'The cloud computer did not answer.'), 300)

function nameOf(row: unknown): string {
  if (!isRecord(row)) return textOf(row)
  const name = textOf(row.path) || textOf(row.name)
  const isFolder = row.is_dir || row.isDir || ['directory', 'dir', 'folder'].includes(textOf(row.type))
  return name && isFolder ? `${name}/` : name
}

const asJson = (answer: unknown) => JSON.stringify(answer ?? {}, null, 2)
