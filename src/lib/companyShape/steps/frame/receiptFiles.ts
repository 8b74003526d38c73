/** Names and writes a step's receipt, and reads the files that a step is given. */
import { join } from 'node:path'
import { codeOf } from '../../../base/errors'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { type Fields, recordOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { safeIdentifier } from '../../../base/text/identifiers'
import { isoFileStamp } from '../../../base/text/timeTexts'
import {
  mkdir,
  open,
  readFile,
  readJsonFileAsync,
  readJsonStrict,
  rename,
  rm,
} from '../../../projects/ownFiles'
import { RUNS_FOLDER } from '../../../projects/runsFolder'
import { receiptPrefix, resolveReceiptFilePath } from '../../receipts/discovery'

export const receiptSchema = (kind: string): string => `nuvro.feedback_batch_${kind.replaceAll('-', '_')}.v1`

interface ReceiptName {
  root: string
  kind: string
  laneId?: string
  generatedAt: string
}

/** Returns the path. If another run has the same name, uses the next millisecond. */
export async function writeNewReceipt(
  { root, kind, laneId, generatedAt }: ReceiptName,
  receiptAt: (path: string) => Fields,
): Promise<string> {
  const folder = join(root, RUNS_FOLDER)
  // An unknown lane also gets a receipt, and its id may be any text.
  const prefix = receiptPrefix(laneId ? `${kind}-${safeIdentifier(laneId) || 'unknown'}` : kind)
  await mkdir(folder, { recursive: true })
  for (let time = Date.parse(generatedAt); ; time++) {
    const path = join(folder, `${prefix}${isoFileStamp(new Date(time))}.json`)
    if (await createWhole(path, `${JSON.stringify(receiptAt(path), null, 2)}\n`)) return path
  }
}

/** Rejects for a missing file or invalid JSON. */
export const readFixture = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'))

/** Null without a path, or if the file contains no record. */
export async function readRecord(path: string | null): Promise<Fields | null> {
  const content = path && (await readJsonFileAsync(path))
  return isRecord(content) ? content : null
}

/**
 * For a step that must explain why a receipt doesn't count. `declaredReceiptPath` is the path that the receipt names
 * itself.
 */
export async function loadReceiptFile(root: string, path: string) {
  const receiptPath = resolveReceiptFilePath(root, path)
  const read = receiptPath ? await readJsonStrict(receiptPath) : null
  const failed = (error: string) => ({ receiptPath, declaredReceiptPath: null, receipt: null, error })
  if (!read) return failed('receipt path is missing')
  if (!read.ok) return failed(`receipt file is unreadable: ${read.error}`)
  if (read.missing) return failed('receipt file is missing')
  const receipt = recordOf(read.json)
  return {
    receiptPath,
    declaredReceiptPath: resolveReceiptFilePath(root, receipt.receiptPath),
    receipt,
    error: null,
  }
}

/** False if the name exists. The temporary file also reserves the name, as only one run can create it. */
async function createWhole(path: string, content: string): Promise<boolean> {
  const temporary = `${path}.tmp`
  const file = await open(temporary, 'wx').catch(error => {
    if (codeOf(error) !== 'EEXIST') throw error
  })
  if (!file) return false
  let isPlaced = false
  try {
    if (await pathExistsAsync(path)) return false
    await file.writeFile(content)
    await file.sync()
    await rename(temporary, path)
    isPlaced = true
    return true
  } finally {
    await file.close()
    if (!isPlaced) await rm(temporary, { force: true })
  }
}
