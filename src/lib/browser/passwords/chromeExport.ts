/** The file in which Chrome exports passwords. One with any error is refused as a whole. */
import { pipeline } from 'node:stream/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { guardedRead } from '../../base/files/guardedRead'
import { httpsOrigin } from '../address'

const MAX_FILE_BYTES = 16 * 1024 * 1024
const MAX_RECORD_CHARACTERS = 256 * 1024
const SLICE_BYTES = 64 * 1024
const COLUMNS = ['url', 'username', 'password'] as const

/** Passwords by user name. */
export type Accounts = Map<string, string>

type Row = Record<(typeof COLUMNS)[number], string>

export async function readChromeExport(path: string) {
  const { parse } = await import('csv-parse')
  const sites = new Map<string, Accounts>()
  let skipped = 0
  const bytes = await guardedRead(path, MAX_FILE_BYTES)
  try {
    await pipeline(
      slices(bytes),
      parse({
        bom: true,
        skip_empty_lines: true,
        max_record_size: MAX_RECORD_CHARACTERS,
        columns: keptColumns,
      }),
      async (rows: AsyncIterable<Row>) => {
        for await (const { url, username, password } of rows) {
          const origin = httpsOrigin(url)
          if (origin && password) sites.set(origin, (sites.get(origin) ?? new Map()).set(username, password))
          else skipped++
        }
      },
    )
  } finally {
    bytes.fill(0)
  }
  return { sites, skipped }
}

/** Drops other columns, such as names and notes. */
function keptColumns(header: string[]) {
  if (new Set(header).size < header.length || !COLUMNS.every(name => header.includes(name)))
    throw new Error('This is no Chrome password export.')
  return header.map(name => COLUMNS.find(kept => kept === name) ?? false)
}

/** Lets the main process answer windows between two slices of a large file. */
async function* slices(bytes: Buffer) {
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) yield nextTurn(bytes.subarray(at, at + SLICE_BYTES))
}
