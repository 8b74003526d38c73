/** Finds a fixed text, in any case, in the files that a listing would show. */
import { readFile, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { recordOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { boundedInt, textArgument } from '../toolArguments'
import { workspaceExcludeGlobs } from '../workspace/exclusions'
import { ripgrepFiles } from '../workspace/ripgrep'
import { MOST_ENTRIES, type WorkspaceView, walkWorkspace } from '../workspace/walkWorkspace'
import { inWorkspaceOrder } from '../workspace/workspaceOrder'
import { relWorkspacePath } from '../workspace/workspacePaths'
import { type FileCall, NARROWING_HINT, startOf } from './fileCall'

const DEEPEST = 16
const LARGEST_FILE = 1024 * 1024
const LONGEST_LINE = 300
const FILES_AT_ONCE = 64

interface Search extends WorkspaceView {
  query: string
  most: number
  start: string
  isFile: boolean
  exclusions: string[]
}

interface Match {
  path: string
  line: number
  text: string
}

export async function searchFiles(
  call: FileCall,
  discoverExcludedRepos: (root: string) => Promise<string[]>,
) {
  const { args, root } = call
  const query = textArgument(args.query || args.pattern)
  if (!query) throw new Error('search requires query')
  const most = boundedInt(args.max_results, [40, 1, 200])
  const { start, isFile } = await startOf(call)
  const isOutside = !pathIsUnder(start, root)

  const times = { discovery_ms: 0, rg_ms: 0 }
  function timed<Value>(kind: keyof typeof times, work: Promise<Value>): Promise<Value> {
    const startedAt = performance.now()
    return work.finally(() => {
      times[kind] += performance.now() - startedAt
    })
  }

  const exclusions =
    isOutside || call.includeIgnored
      ? []
      : workspaceExcludeGlobs(await timed('discovery_ms', discoverExcludedRepos(root)))
  const runRipgrep: Search['runRipgrep'] = (...run) => timed('rg_ms', call.runRipgrep(...run))
  const search: Search = { ...call, query, most, start, isFile, exclusions, runRipgrep }

  const inventory = isOutside ? { files: [start], truncated: false } : await filesToSearch(search)
  const { files } = inventory
  const found = files.length > 0 ? ((await scan(search, files)) ?? (await readThrough(search, files))) : []
  const truncated = inventory.truncated || found.length >= most
  return {
    query,
    path: relWorkspacePath(root, start) || '.',
    matches: found.slice(0, most),
    ...times,
    skipped_generated_dirs: [],
    truncated,
    ...(truncated && { hint: NARROWING_HINT }),
  }
}

async function filesToSearch(search: Search): Promise<{ files: string[]; truncated: boolean }> {
  const { root, start, isFile, includeIgnored, includeHidden } = search
  const place = relWorkspacePath(root, start)
  const prefix = place && `${place}/`
  const isInPlace = (path: string) =>
    isFile
      ? path === place
      : path.startsWith(prefix) && path.slice(prefix.length).split('/').length <= DEEPEST

  const listed = includeIgnored ? null : await ripgrepFiles(search.runRipgrep, root, search.exclusions)
  if (!listed) {
    const walked = await (isFile
      ? walkWorkspace(search, dirname(start), 1)
      : walkWorkspace(search, start, DEEPEST))
    return { files: walked.files.filter(isInPlace), truncated: walked.truncated }
  }
  const files = listed.filter(path => isInPlace(path) && (includeHidden || !/(?:^|\/)\./.test(path)))
  return { files: inWorkspaceOrder(files).slice(0, MOST_ENTRIES), truncated: files.length > MOST_ENTRIES }
}

/** Null when ripgrep failed. */
async function scan(search: Search, files: string[]): Promise<Match[] | null> {
  const { root, start, query, most, exclusions, includeIgnored } = search
  const output = await search.runRipgrep(
    [
      ...['--json', '--fixed-strings', '--ignore-case', '--hidden', '--no-require-git'],
      ...(includeIgnored ? ['--no-ignore'] : exclusions),
      ...['--max-filesize', '1M', '--max-count', String(most), '-e', query, '--'],
      // Relative, or the exclusions would also judge the folders above the workspace.
      pathIsUnder(start, root) ? `./${relWorkspacePath(root, start)}` : start,
    ],
    root,
  )
  if (output === null) return null

  const shownAs = new Map(files.map(file => [resolve(root, file), file]))
  const matches = output.split('\n').flatMap((line): Match[] => {
    const { type, data } = recordOf(jsonOf(line))
    const { path: file, lines, line_number } = recordOf(data)
    const [name, text] = [recordOf(file).text, recordOf(lines).text]
    if (type !== 'match' || typeof name !== 'string' || typeof text !== 'string') return []
    const path = shownAs.get(resolve(root, name))
    return path ? [{ path, line: Number(line_number), text: shortened(text) }] : []
  })
  // The matches of one file are in order already, and stay so.
  return inWorkspaceOrder(matches, ({ path }) => path)
}

async function readThrough({ root, query, most }: Search, files: string[]): Promise<Match[]> {
  const wanted = query.toLowerCase()
  const matches: Match[] = []
  for (let first = 0; first < files.length && matches.length < most; first += FILES_AT_ONCE) {
    const batch = files.slice(first, first + FILES_AT_ONCE)
    // An unreadable file has no matches.
    const texts = await Promise.all(batch.map(file => smallText(resolve(root, file)).catch(() => '')))
    batch.forEach((path, fileIndex) => {
      for (const [index, line] of (texts[fileIndex] ?? '').split('\n').entries())
        if (matches.length < most && line.toLowerCase().includes(wanted))
          matches.push({ path, line: index + 1, text: shortened(line) })
    })
  }
  return matches
}

async function smallText(file: string): Promise<string> {
  const entry = await stat(file)
  return entry.isFile() && entry.size <= LARGEST_FILE ? readFile(file, 'utf8') : ''
}

const shortened = (line: string) => line.replace(/\r?\n?$/, '').slice(0, LONGEST_LINE)
