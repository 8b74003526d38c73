/**
 * The tool `local_file_op`. Its arguments, results and messages are those of the backend's own executor, so that the
 * model sees one tool wherever it runs.
 */
import { resolve } from 'node:path'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { messageOf } from '../../../base/errors'
import { assertChangeable } from '../../../base/files/assertChangeable'
import { canonicalPathSync } from '../../../base/files/canonicalPath'
import type { Fields } from '../../../base/json/fields'
import type { MarkdownStore } from '../../../docs/versions/markdownStore'
import type { Checkpoints } from '../../../engines/qv/checkpoints'
import { buildUnifiedDiff } from '../../../engines/qv/unifiedDiff'
import type { RemoteToolCall } from '../../neighbours'
import type { ChangeGate } from '../changeGate'
import type { WorkspaceShell } from '../shell/workspaceShell'
import { textArgument } from '../toolArguments'
import { createRepoDiscovery } from '../workspace/exclusions'
import type { RunRipgrep } from '../workspace/ripgrep'
import { normalizeExtraReadPaths, relWorkspacePath, safeWorkspacePath } from '../workspace/workspacePaths'
import { CHANGES, type Change, changeFile } from './changeFile'
import type { FileCall } from './fileCall'
import { inspectFiles, listFiles } from './listFiles'
import { readPath } from './readFile'
import { searchFiles } from './searchFiles'

export const LOCAL_FILE_OP_TYPES = ['list', 'search', 'inspect', 'read', ...Object.keys(CHANGES), 'bash']

export interface LocalFileOpNeeds {
  runRipgrep: RunRipgrep
  shell: Pick<WorkspaceShell, 'bash'>
  changeGate: ChangeGate
  checkpoints: Pick<Checkpoints, 'recordCheckpointSnapshot' | 'aroundCommand'>
  changeMarkdown: MarkdownStore['changeMarkdown']
}

export interface FileOpOptions
  extends Partial<Pick<RemoteToolCall, 'extraReadPaths' | 'checkpoint' | 'diffs' | 'planMode' | 'stopped'>> {
  shellEnv?: NodeJS.ProcessEnv | null
}

export function createLocalFileOp({
  runRipgrep,
  shell,
  changeGate,
  checkpoints,
  changeMarkdown,
}: LocalFileOpNeeds) {
  const discoverExcludedRepos = createRepoDiscovery()
  const inTurn = createKeyedQueue()

  function change(
    type: keyof typeof CHANGES,
    { root, target, path, args }: FileCall,
    options: FileOpOptions,
  ) {
    const file = canonicalPathSync(target)
    const name = relWorkspacePath(root, target) || path
    // Calls overlap. All names of one file share its queue, also on a disk that ignores case.
    return inTurn(file.toLowerCase(), async () => {
      const refusal = await changeGate(type, name, { workDir: root, planMode: options.planMode })
      if (refusal) throw new Error(refusal)
      await assertChangeable(file, `Not a file: ${path}`)
      const { before, after, facts } = await changeFile(
        file,
        async bytes => {
          const change: Change = CHANGES[type](bytes, args, path)
          const snapshot = { before: bytes, ...change }
          await checkpoints.recordCheckpointSnapshot(options.checkpoint ?? null, root, name, snapshot)
          return change
        },
        changeMarkdown,
      )
      const diff = buildUnifiedDiff(name, before, after)
      if (diff) options.diffs?.push(diff)
      return { path, ...facts, ...(diff && { diff }) }
    })
  }

  function run(root: string, args: Fields, options: FileOpOptions): Promise<Fields> {
    const type = textArgument(args.type).toLowerCase()
    if (!LOCAL_FILE_OP_TYPES.includes(type))
      throw new Error(
        `unsupported op: ${type || '(missing)'}. Supported types: ${LOCAL_FILE_OP_TYPES.join(', ')}`,
      )
    if (type === 'bash')
      return checkpoints.aroundCommand(options.checkpoint ?? null, root, () =>
        shell.bash(args, { ...options, workDir: root }),
      )

    const path = textArgument(args.path)
    const target = safeWorkspacePath(root, path, {
      extraReadPaths: normalizeExtraReadPaths(options.extraReadPaths),
      allowExtraReadPath: type === 'read' || type === 'search',
    })
    const includeIgnored = args.include_ignored === true || args.include_generated === true
    const includeHidden = args.include_hidden === true
    const call: FileCall = { root, args, path, target, includeIgnored, includeHidden, runRipgrep }
    if (type === 'list') return listFiles(call)
    if (type === 'inspect') return inspectFiles(call)
    if (type === 'search') return searchFiles(call, discoverExcludedRepos)
    if (type === 'read') return readPath(call)
    return change(type as keyof typeof CHANGES, call, options)
  }

  /** Never fails: what goes wrong is in the result. */
  return async function localFileOp(
    workDir: string,
    args: Fields,
    options: FileOpOptions = {},
  ): Promise<Fields> {
    try {
      return { status: 'ok', ...(await run(resolve(workDir), args, options)) }
    } catch (error) {
      return { status: 'error', error: messageOf(error) }
    }
  }
}
