/** Reads across the day folders. Private sessions lie a level deeper and are never read. */
import { readdir } from 'node:fs/promises'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'

export const isDayKey = (name: string): boolean => /^\d{4}-\d\d-\d\d$/.test(name)

/** The oldest first. */
export const listDays = async (root: string): Promise<string[]> =>
  (await readdir(root).catch(() => [])).filter(isDayKey).sort()

/** Reads one of our own logs, whose rows are trusted to have the written type. An unreadable log counts as empty. */
export const readJsonl = <Row>(file: string) => readJsonLinesFile(file).catch(() => []) as Promise<Row[]>
