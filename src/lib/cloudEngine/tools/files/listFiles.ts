import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { messageOf } from '../../../base/errors'
import { listOf, trimmedTextOf } from '../../../base/json/fields'
import { boundedInt } from '../toolArguments'
import { type WorkspaceView, walkWorkspace } from '../workspace/walkWorkspace'
import { inWorkspaceOrder } from '../workspace/workspaceOrder'
import { relWorkspacePath, safeWorkspacePath } from '../workspace/workspacePaths'
import { type FileCall, NARROWING_HINT, startOf } from './fileCall'
import { readBeginning } from './readFile'

const MOST_FILES_INSPECTED = 12

export async function listFiles(call: FileCall) {
  const { args, root } = call
  const { start, isFile } = await startOf(call)
  const path = relWorkspacePath(root, start) || '.'
  if (isFile) return { path, files: (await isVisible(call, start)) ? [path] : [], dirs: [], truncated: false }

  const found = await walkWorkspace(call, start, boundedInt(args.max_depth, [3, 1, 8]))
  const all = inWorkspaceOrder([...found.files, ...found.dirs])
  const chosen = new Set(all.slice(0, boundedInt(args.max_results, [40, 1, 1000])))
  const dirs = found.dirs.filter(dir => chosen.has(dir))
  const files = found.files.filter(file => chosen.has(file))
  const truncated = found.truncated || all.length > chosen.size
  return {
    path,
    dirs,
    files,
    top_level_dirs: dirs.filter(isAtTop),
    top_level_files: files.filter(isAtTop),
    truncated,
    ...(truncated && { hint: NARROWING_HINT }),
    skipped_generated_dirs: [],
  }
}

/** A listing and the beginnings of some files, in one round trip. */
export async function inspectFiles(call: FileCall) {
  const { max_depth, max_results, paths } = call.args
  const args = {
    max_depth: boundedInt(max_depth, [2, 1, 4]),
    max_results: boundedInt(max_results, [80, 1, 300]),
  }
  const wanted = (typeof paths === 'string' ? paths.split(',') : listOf(paths))
    .map(trimmedTextOf)
    .filter(Boolean)

  const listed = await listFiles({ ...call, args })
  const files = []
  for (const path of wanted.slice(0, MOST_FILES_INSPECTED))
    files.push({ path, ...(await inspectOne(call, path).catch(error => ({ error: messageOf(error) }))) })

  const files_truncated = wanted.length > MOST_FILES_INSPECTED
  return {
    listing: inWorkspaceOrder([...listed.files, ...listed.dirs.map(dir => `${dir}/`)]),
    files,
    listing_truncated: listed.truncated,
    files_truncated,
    truncated:
      listed.truncated || files_truncated || files.some(file => 'truncated' in file && file.truncated),
  }
}

async function inspectOne(view: WorkspaceView, path: string) {
  const file = safeWorkspacePath(view.root, path)
  if (!(await stat(file).catch(() => undefined))?.isFile()) throw new Error(`Not a file: ${path}`)
  if (!(await isVisible(view, file))) throw new Error(`Path excluded from workspace listing: ${path}`)
  return readBeginning(file)
}

const isVisible = async (view: WorkspaceView, file: string): Promise<boolean> =>
  (await walkWorkspace(view, dirname(file), 1)).files.includes(relWorkspacePath(view.root, file))

const isAtTop = (path: string) => !path.includes('/')
