import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { sha256 } from '../../base/sha256'

export interface InterfaceFilePlaces {
  env: NodeJS.ProcessEnv
  /** The folder of a copy that was started with its own; empty for the person's launch. */
  explicitUserDataDir: string
  dataFolder: string
}

/** The file with the saved look. Copies with their own folder have their own look. */
export function interfaceFilePath({ env, explicitUserDataDir, dataFolder }: InterfaceFilePlaces): string {
  return resolve(env.TARQUEN_INTERFACE_FILE || join(explicitUserDataDir || dataFolder, 'interface.json'))
}

export interface FileContent {
  /** Identifies the content; undefined if there is no file. */
  hash?: string
  /** Empty if the file exceeds the limit. */
  text: string
  isOversized: boolean
}

/** Reads a file that anybody may have written. Never holds more than the limit in memory. */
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

/** Replaces a file atomically, readable only by its owner. Returns the hash of the new content. */
export async function writeOwnFile(file: string, text: string): Promise<string> {
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, text, { mode: 0o600 })
  return sha256(text)
}
