/** The settings of Divuved 99, which belong to the command-line tool and the person. Never cached and never written. */
import { join } from 'node:path'
import { readJsonStrict } from '../../base/files/strictJson'
import { recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

export const defaultConfigPath = (home: string, env: NodeJS.ProcessEnv): string =>
  env.NUVRO_99_CONFIG || join(home, '.nuvro/99/config.json')

export async function readConfig(path: string): Promise<{ journalRoot: string; syncs: boolean }> {
  const read = await readJsonStrict(path)
  if (!read.ok) throw new Error(read.error)
  const { journal_root, sync } = recordOf(read.json)
  return { journalRoot: textOf(journal_root), syncs: isRecord(sync) }
}
