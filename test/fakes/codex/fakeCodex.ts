/** The stand-in for Codex, with a memory of its own for the running test. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '../../support/temporaryFolder'

/** A message to a server. Its start is noted as a message, too. */
export interface CodexMessage {
  pid: number
  id?: number
  method?: string
  params?: Record<string, unknown>
  result?: unknown
  error?: { code: number; message: string }
}

export const fakeCodexBin = fileURLToPath(new URL('codex.js', import.meta.url))

export function fakeCodex(folder = temporaryFolder()) {
  const file = join(folder, 'messages.jsonl')
  const messages = (): CodexMessage[] =>
    existsSync(file)
      ? readFileSync(file, 'utf8')
          .trim()
          .split('\n')
          .map(line => JSON.parse(line))
      : []
  return {
    /** Named by every process of the stand-in. */
    folder,
    /** For the starter of Codex: this process, or the application that runs for the test. */
    env: { TARQUEN_CODEX_BIN: fakeCodexBin, FAKE_CODEX: folder },
    /** Lets the helpers of its turns come to their end. */
    finishHelpers: () => writeFileSync(join(folder, 'finish'), ''),
    /** From now on a turn whose message holds one of these texts gets that answer. */
    answer: (answers: Record<string, string>) =>
      writeFileSync(join(folder, 'answers.json'), JSON.stringify(answers)),
    /** Everything that its servers were sent, the oldest first. */
    messages,
    methods: (): string[] => messages().flatMap(({ method }) => method ?? []),
    /** The parameters of the last request of this kind. */
    asked: (method: string) => messages().findLast(message => message.method === method)?.params,
  }
}
