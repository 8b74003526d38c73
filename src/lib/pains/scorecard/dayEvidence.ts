/** The traces of a day's work in a project folder. An unreadable source counts as empty. */
import { join } from 'node:path'
import type { Git } from '../../base/process/git'
import { compactInlineText } from '../../base/text/plainText'
import { readdir, readTextOrEmpty } from '../../projects/ownFiles'
import { runsFolder } from '../../projects/runsFolder'

export async function readJournal(folder: string, date: string) {
  const source = `nuvro/logs/${date.slice(0, 4)}/${date}.md`
  const lines = (await readTextOrEmpty(join(folder, source)))
    .split('\n')
    .map(line => line.trim())
    .filter(line => line && !line.startsWith('#') && line !== '---')
  return lines.length > 0 ? { source, lines: lines.length, sample: compactInlineText(lines[0], 140) } : null
}

export const readReceipts = async (folder: string, date: string) =>
  (await readdir(runsFolder(folder)).catch(() => []))
    .filter(name => name.includes(date))
    .slice(-20)
    .map(name => ({ source: `nuvro/runs/${name}` }))

/** Newest first. */
export async function readCommits(git: Git, folder: string, date: string) {
  const log = ['log', `--since=${date}T00:00:00Z`, '--pretty=format:%h%x09%s']
  const { ok, stdout } = await git.runGit(folder, log, { timeoutMs: 5000 })
  return (ok && stdout ? stdout.split('\n') : []).map(line => {
    const [hash, ...subject] = line.split('\t')
    return { source: `git:${hash}`, title: compactInlineText(subject.join(' '), 120) }
  })
}
