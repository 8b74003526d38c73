/** The stand-in for `gh`, with a repository of its own for the running test. */
import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '../../support/temporaryFolder'

/** Has the fields that `gh` prints. */
type Pull = { number: number } & Record<string, unknown>

export function fakeGh() {
  const folder = temporaryFolder()
  const file = (name: string) => join(folder, name)
  symlinkSync(fileURLToPath(new URL('gh.js', import.meta.url)), file('gh'))
  writeFileSync(file('pulls.json'), '[]')

  return {
    /** Found by its name, before a real one. */
    env: { PATH: `${folder}:${process.env.PATH}`, FAKE_GH: folder },
    /** The arguments of every call so far, the oldest first. */
    calls: (): string[][] =>
      existsSync(file('calls.jsonl'))
        ? readFileSync(file('calls.jsonl'), 'utf8')
            .trim()
            .split('\n')
            .map(line => JSON.parse(line))
        : [],
    /** Opens a pull request, or changes the one with this number. */
    putPull(changes: Pull): void {
      const pulls: Pull[] = JSON.parse(readFileSync(file('pulls.json'), 'utf8'))
      const known = pulls.find(({ number }) => number === changes.number)
      if (known) Object.assign(known, changes)
      else pulls.push({ ...openPull(changes.number), ...changes })
      writeFileSync(file('pulls.json'), JSON.stringify(pulls))
    },
    /** From now on these commands (`pr merge`, `run list`) change nothing: they print this (a text as it is, else as JSON), or fail with these words. */
    answer: (answers: Record<string, { prints: unknown } | { fails: string }>) =>
      writeFileSync(file('answers.json'), JSON.stringify(answers)),
  }
}

const openPull = (number: number) => ({
  url: `https://code.example/nuvro/desktop/pull/${number}`,
  state: 'OPEN',
  title: `Change ${number}`,
  body: '',
  headRefName: `change-${number}`,
  headRefOid: 'a'.repeat(40),
  createdAt: new Date().toISOString(),
  mergedAt: null,
  mergeCommit: null,
  commits: [],
  files: [],
  isDraft: false,
  mergeable: 'MERGEABLE',
  statusCheckRollup: [],
})
