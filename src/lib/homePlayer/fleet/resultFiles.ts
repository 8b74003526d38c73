/** The drafts and transcripts that runs leave in a project. Links are never followed, and files never replaced. */
import { lstat, mkdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '../../base/errors'
import { createWhole } from '../../base/files/createWhole'
import { guardedRead } from '../../base/files/guardedRead'

export const RESULT_FOLDER = 'nuvro/local-results'

const MOST_RESULT_BYTES = 256 * 1024

const RESULT_PATH = new RegExp(`^${RESULT_FOLDER}/([\\w.-]+\\.(?:md|json))$`)
const TOO_LARGE = 'Local result is too large.'

export interface ResultFile {
  projectPath: string
  relativePath: string
}

export const readLocalArtifact = async (result: ResultFile): Promise<string> =>
  (await guardedRead(await artifactFile(result), MOST_RESULT_BYTES, TOO_LARGE)).toString()

/** An existing file with the same text counts as written. */
export async function writeLocalArtifact({
  content,
  ...result
}: ResultFile & { content: string }): Promise<void> {
  if (Buffer.byteLength(content) > MOST_RESULT_BYTES) throw new Error(TOO_LARGE)
  const file = await artifactFile(result, { creates: true })
  // The file appears only once it is complete: half a result would block its name for good.
  await createWhole(file, content, 0o600).catch(async error => {
    if (codeOf(error) !== 'EEXIST' || (await readLocalArtifact(result)) !== content) throw error
  })
}

async function artifactFile({ projectPath, relativePath }: ResultFile, { creates = false } = {}) {
  const name = RESULT_PATH.exec(relativePath)?.[1]
  if (!name || name.includes('..')) throw new Error('Invalid local result path.')
  if ((await lstat(projectPath)).isSymbolicLink())
    throw new Error('The local project must not be a symbolic link.')
  let folder = await realpath(projectPath)
  for (const part of RESULT_FOLDER.split('/')) {
    folder = join(folder, part)
    if (creates)
      await mkdir(folder, 0o700).catch(error => {
        if (codeOf(error) !== 'EEXIST') throw error
      })
    if (!(await lstat(folder)).isDirectory())
      throw new Error('Local result folders must not be symbolic links.')
  }
  return join(folder, name)
}
