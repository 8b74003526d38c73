/** The session log and the sync of Divuved 99 in a home of their own, at a time that the test moves. */
import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { defaultConfigPath } from '../../src/lib/apps/divuved/config'
import { createDivuved99, defaultLogPath } from '../../src/lib/apps/divuved/sessionLog'
import { createDivuved99Sync } from '../../src/lib/apps/divuved/sync'
import { parseJsonLines } from '../../src/lib/base/files/jsonLinesFile'
import { logText } from '../fakes/nuvro/sessionLines'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'

export function divuvedAtWork() {
  const home = temporaryFolder()
  const [logPath, configPath] = [defaultLogPath(home, {}), defaultConfigPath(home, {})]
  const { tool, nuvroCli } = nuvroCliAtWork(home)
  let time = Date.parse('2026-06-01T10:00')
  const now = () => time
  mkdirSync(dirname(logPath), { recursive: true })
  return {
    home,
    logPath,
    configPath,
    tool,
    now,
    log: createDivuved99({ logPath, now }),
    sync: createDivuved99Sync({ configPath, now, spawnNuvroCliAsync: nuvroCli.spawnNuvroCliAsync }),
    passMinutes: (minutes: number) => (time += minutes * 60_000),
    configure: (config: object) => writeFileSync(configPath, JSON.stringify(config)),
    /** Like another program. */
    append: (...lines: object[]) => appendFileSync(logPath, logText(lines)),
    lines: () => parseJsonLines(readFileSync(logPath, 'utf8')),
  }
}
