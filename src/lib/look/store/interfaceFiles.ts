import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { sha256 } from '../../base/sha256'

export interface InterfaceFilePlaces {
  env: NodeJS.ProcessEnv
  /** The folder of a copy that asked for one of its own; empty for the person's launch. */
  explicitUserDataDir: string
  dataFolder: string
}

/** Where the look is saved. Copies with a folder of their own have a look of their own. */
export function interfaceFilePath({ env, explicitUserDataDir, dataFolder }: InterfaceFilePlaces): string {
  return resolve(env.TARQUEN_INTERFACE_FILE || join(explicitUserDataDir || dataFolder, 'interface.json'))
}

export interface FileContent {
  /** Tells two contents apart; undefined when there is no file. */
  hash?: string
  /** Empty when there is more than the limit. */
  text: string
  isOversized: boolean
}

/** Reads a file that anybody may have written. However large it is, memory holds no more than the limit. */
export async function readWithin(file: string, maxBytes: number): Promise<FileContent> {
  const hash = createHash('sha256')
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>) {
      hash.update(chunk)
      size += chunk.length
      if (size <= maxBytes) chunks.push(chunk)
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { text: '', isOversized: false }
    throw error
  }
  const isOversized = size > maxBytes
  return {
    hash: hash.digest('hex'),
    text: isOversized ? '' : Buffer.concat(chunks).toString(),
    isOversized,
  }
}

/** Replaces a file in one step, for its owner's eyes only. Answers the hash of what it holds now. */
export async function writeOwnFile(file: string, text: string): Promise<string> {
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, text, { mode: 0o600 })
  return sha256(text)
}
