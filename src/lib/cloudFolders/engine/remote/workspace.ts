/** A cloud computer's workspace, used through its terminal, its file store, and the helper that we install there. */
import { codeOf } from '../../../base/errors'
import { finiteNumber, listOf, recordOf, textOf } from '../../../base/json/fields'
import { sha256 } from '../../../base/sha256'
import { shellQuote } from '../../../base/text/shellQuote'
import { listingOf, type Side } from '../listing'
import { REMOTE, SKIP_DIRS } from '../names'
import helperSource from './helper.py?raw'

/** Calls one of the workspace's routes. Returns the complete answer, whatever its size. */
export type WorkspaceApi = (
  method: 'GET' | 'POST' | 'PUT',
  suffix: string,
  options?: { body?: object; timeoutMs?: number },
) => Promise<unknown>

const HELPER = helperSource.replace('{{SKIP_DIRS}}', [...SKIP_DIRS].join(' '))

/** Named after its content, so that different releases never overwrite each other's. */
const REMOTE_HELPER = `${REMOTE}/helper-${sha256(HELPER).slice(0, 16)}.py`

/** Excludes our temporary files from the workspace's own git history. */
const PREPARE = `mkdir -p ${REMOTE} && if [ -d .git ]; then mkdir -p .git/info && { grep -qsxF '${REMOTE}/' .git/info/exclude || printf '\\n%s\\n' '${REMOTE}/' >> .git/info/exclude; }; fi`

export class CloudCommandError extends Error {
  readonly needsConfirm?: 'storage'
  readonly exitCode: number

  constructor(message: string, exitCode: number) {
    super(message)
    this.exitCode = exitCode
    if (message.startsWith('Cloud recovery storage paused sync:')) this.needsConfirm = 'storage'
  }
}

export type Workspace = ReturnType<typeof createWorkspace>

export function createWorkspace(api: WorkspaceApi) {
  /** `timeout` is in seconds. */
  async function bash(command: string, timeout = 120): Promise<string> {
    const options = { body: { command, timeout }, timeoutMs: (timeout + 30) * 1000 }
    const answer = recordOf(await api('POST', '/terminal', options))
    const exitCode = Number(answer.exit_code ?? answer.exitCode ?? 0)
    if (exitCode === 0 && !answer.timed_out) return textOf(answer.stdout)
    const words = textOf(answer.stderr) || textOf(answer.stdout) || 'The cloud computer refused the command.'
    throw new CloudCommandError(words.trim().slice(0, 400), exitCode)
  }

  /** During a long sync, the server closes idle connections. Transferring a file twice is safe. */
  const fileCall: WorkspaceApi = (...call) =>
    api(...call).catch(error => (codeOf(error) === 'ECONNRESET' ? api(...call) : Promise.reject(error)))

  async function getText(path: string): Promise<string> {
    const answer = await fileCall('GET', `/file?path=${encodeURIComponent(path)}`, { timeoutMs: 120_000 })
    const { content, content_b64 } = recordOf(answer)
    if (typeof content === 'string') return content
    if (typeof content_b64 === 'string') return Buffer.from(content_b64, 'base64').toString()
    throw new Error(`The cloud computer returned no content for ${path}.`)
  }

  const putText = (path: string, content: string) =>
    fileCall('PUT', '/file', { body: { path, content }, timeoutMs: 60_000 })

  const helper = (verb: string, args: (string | number)[], timeout?: number) =>
    bash(['python3', REMOTE_HELPER, verb, ...args.map(String).map(shellQuote)].join(' '), timeout)

  return {
    getText,
    helper,
    putJson: (path: string, value: unknown) => putText(path, JSON.stringify(value)),
    putBytes: (path: string, bytes: Buffer) =>
      fileCall('PUT', '/file', { body: { path, content_b64: bytes.toString('base64') }, timeoutMs: 120_000 }),

    async installHelper() {
      await bash(PREPARE, 30)
      await putText(REMOTE_HELPER, HELPER)
    },

    async remoteManifest(transferId: string, remoteDir: string): Promise<Side> {
      await helper('manifest', [transferId, remoteDir])
      const { files, skipped } = recordOf(JSON.parse(await getText(`${REMOTE}/${transferId}/manifest.json`)))
      return { files: listingOf(files), leftOut: listOf(skipped).map(String) }
    },

    /** Null if it can't be measured, which doesn't stop a sync. */
    async measureSpace(remoteDir: string) {
      const command = `df -Pk . | tail -n 1; du -sk ${shellQuote(`./${remoteDir}`)} 2>/dev/null | cut -f 1`
      const [disk = '', folder] = (await bash(command, 30).catch(() => '')).split('\n')
      const [, total, used] = disk.split(/\s+/).map(finiteNumber)
      if (typeof used !== 'number') return null
      return {
        usedBytes: used * 1024,
        // A shared network disk reports an absurdly large size.
        totalBytes: typeof total === 'number' && total * 1024 < 1e15 ? total * 1024 : null,
        folderBytes: (finiteNumber(folder) ?? 0) * 1024,
      }
    },
  }
}
