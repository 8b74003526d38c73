import { readFile } from 'node:fs/promises'
import { listOf, recordOf, textOf } from '../base/json/fields'

export const UNREADABLE_CAPTURE = 'could not read fake Claude capture: '

/** The record that the runner's fake Claude wrote when it was started. */
export async function readClaudeCapture(path: string) {
  const { args: given, cwd = null, message } = recordOf(JSON.parse(await readFile(path, 'utf8')))
  const args = listOf(given)
  return { args, message: textOf(message), summary: { argCount: args.length, cwd } }
}
