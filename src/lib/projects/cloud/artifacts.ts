/** A text that is published into a business's workspace: what may go, and how we know that it has arrived. */
import { statusOfError } from '../../backend/apiCallTelemetry'
import { type Fields, listOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { type BusinessFailure, failure } from './businessFailures'

const LONGEST_PATH = 240
const MOST_BYTES = 256 * 1024

const UNSAFE_SIGN = /[\\:%]|[^ -~\u0080-\uffff]/
const SENSITIVE_NAME =
  /(?:^|[._-])(?:config|credentials?|secrets?|tokens?|passwords?|keychain|private[-_]?keys?)(?:$|[._-])/i

const SECRETS = [
  /-----BEGIN [A-Z\d ]{0,40}PRIVATE KEY(?: BLOCK)?-----/i,
  /\bsk-[\w-]{20,}\b/i,
  /\bAKIA[A-Z\d]{16}\b/i,
  /authorization\s*[:=]\s*bearer\s+[^\s"']{8}/i,
  /(?:api[_-]?key|(?:auth|access)[_-]?token|password|secret)\s*(?:["']\s*)?[:=]\s*["']?[^\s"']{8}/i,
]

export interface Artifact {
  path: string
  content: string
}

export interface ArtifactTransport {
  uploadArtifact(artifact: Artifact): Promise<unknown>
  readArtifact(path: string): Promise<unknown>
}

export function validateArtifact(
  relativePath: unknown,
  content: unknown,
): ({ ok: true } & Artifact) | BusinessFailure {
  const path = trimmedTextOf(relativePath)
  const isPlain = (part: string) => part && !part.startsWith('.') && !SENSITIVE_NAME.test(part)
  const isSafe =
    path.length <= LONGEST_PATH &&
    !UNSAFE_SIGN.test(path) &&
    path.split('/').every(isPlain) &&
    /\.(?:md|txt|json)$/i.test(path)
  if (!isSafe) return failure('unsafe_artifact_path')
  if (typeof content !== 'string' || Buffer.byteLength(content) > MOST_BYTES) return failure('artifact_size')
  if (SECRETS.some(secret => secret.test(content))) return failure('artifact_secret')
  return { ok: true, path, content }
}

/** The workspace's text at `path`, if any. */
export async function readCopy(transport: ArtifactTransport, path: string): Promise<string | undefined> {
  const found = await transport.readArtifact(path).catch(error => {
    if (statusOfError(error) !== 404) throw error
  })
  const { content } = recordOf(found)
  return typeof content === 'string' ? content : undefined
}

/** Uploads it and reads it back. Throws when the backend doesn't answer. */
export async function deliverArtifact({ path, content }: Artifact, transport: ArtifactTransport) {
  const upload = recordOf(await transport.uploadArtifact({ path, content }))
  const row = recordOf(listOf(upload.results).find(result => pathIn(recordOf(result)) === path))
  const hasErrors = Array.isArray(upload.errors) ? upload.errors.length > 0 : Number(upload.errors) > 0
  // Before the reading: an equal file that was there already must not hide a refusal.
  if (isRefusal(upload) || hasErrors || row.error || row.status === 'error' || row.status === 'failed')
    return failure('publish_unconfirmed')

  const saved = recordOf(await transport.readArtifact(path))
  if (isRefusal(saved) || saved.content !== content || (pathIn(saved) || path) !== path)
    return failure(
      'publish_unconfirmed',
      'The saved artifact did not match the submitted text. Check the cloud workspace before retrying.',
    )
  const proof = {
    source: textOf(upload.source) || null,
    hash: textOf(saved.hash) || textOf(row.hash) || null,
    readbackSource: textOf(saved.source) || null,
  }
  return { ok: true as const, proof }
}

const isRefusal = ({ ok, error }: Fields) => ok === false || Boolean(error)

const pathIn = ({ path }: Fields) => trimmedTextOf(path).replace(/^\//, '')
