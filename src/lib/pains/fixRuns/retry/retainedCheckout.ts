/**
 * The sealed checkout that the fleet leaves behind. A patch is read only if the checkout has exactly this structure.
 */
import { lstatSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { runGit } from '../commands'
import source from '../sealed/patchReader.sealed.js?raw'
import { runSealedReader, type Sandbox, type SealedReader } from '../sealed/runSealedReader'
import { MAX_EVIDENCE_BYTES } from './records'

const READER: SealedReader = {
  name: 'native-retry-read',
  source,
  maxBytes: MAX_EVIDENCE_BYTES,
  withoutSandbox: 'Retry capture requires a sealed reader',
  withoutBoundary: 'Missing sealed retry reader',
}

/** Git commands in the checkout, with the neighbouring folder that each must print. */
const BOUNDARY = {
  'objects.git': ['rev-parse', '--git-common-dir'],
  'quarantine.git': ['remote', 'get-url', 'origin'],
}

export function captureRetryPatch(
  sandbox: Sandbox,
  folder: string,
  base: string,
  head: string,
  tree: string,
) {
  const checkout = realpathSync(folder)
  const isRetained =
    basename(checkout) === 'worktree' &&
    relative(realpathSync(tmpdir()), checkout).startsWith('nuvro-one-lap-')
  if (!isRetained || !hasItsBoundary(checkout)) throw new Error('Retained Git boundary changed')
  const { status, stdout } = runSealedReader(sandbox, READER, checkout, [base, head, tree])
  if (status !== 0 || !stdout || Buffer.byteLength(stdout) > MAX_EVIDENCE_BYTES)
    throw new Error('Retained patch could not be safely captured')
  return stdout
}

const hasItsBoundary = (checkout: string) =>
  Object.entries(BOUNDARY).every(([name, question]) => {
    const expected = join(dirname(checkout), name)
    if (!lstatSync(expected, { throwIfNoEntry: false })?.isDirectory()) return false
    const { status, stdout } = runGit(checkout, question, { timeout: 15_000, maxBuffer: MAX_EVIDENCE_BYTES })
    return status === 0 && realpathSync(resolve(checkout, stdout.trim())) === expected
  })
