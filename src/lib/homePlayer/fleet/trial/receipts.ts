/** The files that a trial record refers to. A file's faults are noted under its label, and the checks go on. */
import { readFile, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { type Fields, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { hashFile as artifactSha256 } from '../../../cloudFolders/engine/listing'

const MOST_RECEIPT_BYTES = 1024 * 1024

/** False for a placeholder that nobody has filled in. */
export const isMeaningful = (value: unknown): boolean =>
  /^(?!pending|todo|replace|unknown|example|<)./i.test(trimmedTextOf(value))

/** NaN unless it is a timestamp, so that every comparison with it fails. */
export const timeOf = (value: unknown): number =>
  isMeaningful(value) ? Date.parse(textOf(value)) : Number.NaN

export function createReferenceChecks(baseDir: string, evidenceMode: unknown, errors: string[]) {
  async function check(reference: unknown, label: string, isReceipt: boolean): Promise<Fields | undefined> {
    const fail = (fault: string) => void errors.push(`${label}_${fault}`)
    const { path, sha256 } = recordOf(reference)
    if (!isMeaningful(path) || !/^[\da-f]{64}$/.test(textOf(sha256))) return fail('reference')
    try {
      const file = resolve(baseDir, textOf(path))
      const stats = await stat(file)
      if (!stats.isFile() || stats.size === 0 || (await artifactSha256(file)) !== sha256)
        return fail('integrity')
      if (!isReceipt) return { sha256 }
      if (stats.size > MOST_RECEIPT_BYTES) return fail('receipt_too_large')
      const receipt = recordOf(JSON.parse(await readFile(file, 'utf8')))
      if (receipt.evidenceMode !== evidenceMode || Number.isNaN(timeOf(receipt.recordedAt)))
        fail('provenance')
      return receipt
    } catch {
      return fail('unreadable')
    }
  }

  return {
    /** The file's digest, if it is valid. */
    file: async (reference: unknown, label: string) => (await check(reference, label, false))?.sha256,
    receipt: (reference: unknown, label: string) => check(reference, label, true),
  }
}
