/** The judge's answers, saved across days so that a run pays only for new ones. */
import { join } from 'node:path'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { sha256 } from '../../base/sha256'
import { readJsonl } from '../learning/dayFiles'
import type { JudgeInput } from './replay'
import type { JudgeAnswer, Run } from './run'

export type JudgeCache = Awaited<ReturnType<typeof openJudgeCache>>

export async function openJudgeCache({ root, wordings }: Run, backend = '') {
  const file = join(root, 'judge-cache.jsonl')
  const rows = await readJsonl<{ key?: string; result?: JudgeAnswer }>(file)
  const answers = new Map(rows.flatMap(({ key, result }) => (key && result ? [[key, result] as const] : [])))

  const rewrite = () =>
    writeFileAtomic(
      file,
      [...answers].map(([key, result]) => `${JSON.stringify({ key, result })}\n`).join(''),
    )

  /** Changes with the text and the backend, so that neither gets an old answer. */
  function keyOf({ line, previous_lines }: JudgeInput, wordingId: string): string {
    const question = JSON.stringify([wordings[wordingId] ?? '', { line, previous_lines }])
    return `${wordingId}:${backend}:${sha256(question)}`
  }

  if (rows.length > 1.5 * answers.size + 100) await rewrite()

  return {
    keyOf,
    get: (key: string) => answers.get(key),
    uncachedKeys: (input: JudgeInput, wordingIds: readonly string[]): string[] =>
      wordingIds.map(id => keyOf(input, id)).filter(key => !answers.has(key)),
    put(key: string, result: JudgeAnswer): Promise<void> {
      answers.set(key, result)
      return appendJsonLines(file, [{ key, result }])
    },
    clear(): Promise<void> {
      answers.clear()
      return rewrite()
    },
  }
}
