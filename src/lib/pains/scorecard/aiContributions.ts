/** What external AI tools did in a project. The application's own turns aren't counted, as they name no folder. */
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { type Fields, firstText, textOf } from '../../base/json/fields'
import { runSqliteJson } from '../../base/process/runSqliteJson'
import { sum } from '../../base/statistics'
import { type IsProjectFolder, sameFolderAs } from './sameFolder'

const BADGES = [
  { badge: 'Codex Validator', count: 'codexValidations', from: 10 },
  { badge: 'Devin Power User', count: 'devinSessions', from: 20 },
  { badge: 'Claude Regular', count: 'claudeTurns', from: 50 },
  { badge: 'Cursor Composer', count: 'cursorTurns', from: 15 },
] as const

const EVENTS_READ = 1000
/** Enough for that many entries, and little enough to parse quickly. */
const TAIL_BYTES = 2 ** 20
const EVENT_FOLDER_FIELDS = ['workspaceRoot', 'workspace_root', 'cwd', 'projectPath', 'project_path']
const DEVIN_FOLDER_COLUMNS = ['workspace_root', 'workspaceRoot', 'cwd', 'project_path', 'projectPath']

export async function readAiContributions(folder: string, stores: { telemetry: string; devin: string }) {
  const isProjectFolder = sameFolderAs(folder)
  const counts = {
    codexTurns: 0,
    codexValidations: 0,
    devinSessions: await countDevinSessions(stores.devin, isProjectFolder),
    claudeTurns: 0,
    cursorTurns: 0,
  }
  const events = await readJsonLinesFile(stores.telemetry, { tailBytes: TAIL_BYTES }).catch(() => [])
  for (const event of events.slice(-EVENTS_READ)) {
    const count = countFor(event)
    if (count && (await isProjectFolder(firstText(event, EVENT_FOLDER_FIELDS)))) counts[count]++
  }
  const badges = BADGES.filter(({ count, from }) => counts[count] >= from).map(({ badge }) => badge)
  return { aiAssistedTasks: sum(Object.values(counts)), ...counts, badges }
}

function countFor(event: Fields) {
  const kind = firstText(event, ['kind', 'type', 'event']).toLowerCase()
  const source = firstText(event, ['source', 'provider', 'tool', 'agent']).toLowerCase()
  if (!/turn_end|validation/.test(kind)) return null
  if (source.includes('claude')) return 'claudeTurns'
  if (source.includes('cursor')) return 'cursorTurns'
  return kind.includes('validation') ? 'codexValidations' : 'codexTurns'
}

async function countDevinSessions(database: string, isProjectFolder: IsProjectFolder): Promise<number> {
  const columns = await runSqliteJson(database, 'PRAGMA table_info(sessions)')
  const column = DEVIN_FOLDER_COLUMNS.find(known => columns?.some(({ name }) => name === known))
  if (!column) return 0
  const sessions = (await runSqliteJson(database, `SELECT ${column} AS folder FROM sessions`)) ?? []
  return (await Promise.all(sessions.map(({ folder }) => isProjectFolder(textOf(folder))))).filter(Boolean)
    .length
}
