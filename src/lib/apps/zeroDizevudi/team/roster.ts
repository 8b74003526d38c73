/** The engine and model of each teammate. The tool decides, unless the roster file has a line for them. */
import { join } from 'node:path'
import type { CampaignAnswer, CampaignRoster, CampaignRosterRow } from '../../../../types'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { ifMissing } from '../../../base/errors'
import {
  type Fields,
  firstText,
  hasText,
  listOf,
  recordOf,
  recordsOf,
  textOf,
} from '../../../base/json/fields'
import type { MarkdownStore } from '../../../docs/versions/markdownStore'
import { readText, rm } from '../../../projects/ownFiles'
import { isThere, memberFile } from '../campaignFolder'
import type { CampaignIndex } from '../campaignIndex'
import { type CampaignTool, parseJson } from '../campaignTool'
import { DEFAULT_ENGINE, ENGINES, engineOf } from '../engines'
import { LEAD_PATTERN, nameOf, partyOf, plain } from '../words'
import { teamLines, withTeamLine } from './rosterFile'

type Engine = CampaignRoster['engines'][number]

const rosterFileOf = (folder: string) => join(folder, 'nuvro/ROSTER.md')
const readRoster = (folder: string) => readText(rosterFileOf(folder)).catch(ifMissing)

export function createRoster(
  tool: CampaignTool,
  index: CampaignIndex,
  changeMarkdown: MarkdownStore['changeMarkdown'],
) {
  const inTurn = createKeyedQueue()

  /** A failed command counts as an empty answer. */
  const askRoster = (folder: string, ...options: string[]): Promise<Fields> =>
    tool.run(folder, ['engine', 'roster', ...options, '--json'], { timeoutMs: 30_000 }).then(
      ({ stdout }) => parseJson(stdout) ?? {},
      () => ({}),
    )

  const availableEngines = async (folder: string): Promise<Engine[]> =>
    recordsOf((await askRoster(folder, '--available')).tools).flatMap(({ engine, tool, models }) => {
      const id = engineOf(engine)
      if (!id || id === DEFAULT_ENGINE) return []
      return { id, label: ENGINES.get(id)!, tool: textOf(tool) || id, models: listOf(models).filter(hasText) }
    })

  async function lineFor(folder: string, engineId: string, model: string): Promise<string> {
    const engine = (await availableEngines(folder)).find(({ id }) => id === engineId)
    if (!engine) throw new Error('That engine is not on this Mac.')
    if (model && !engine.models.includes(model)) throw new Error('That model is not offered by this engine.')
    return model ? `${engine.tool}, model: ${model}` : engine.tool
  }

  /** Reverts a line that the tool warns about. */
  async function writeLine(folder: string, slug: string, value: string | undefined): Promise<void> {
    const file = rosterFileOf(folder)
    let before: string | undefined
    let written = ''
    await changeMarkdown(file, text => {
      before = text
      written = withTeamLine(text, slug, value)
      return written
    })

    const warning = listOf((await askRoster(folder)).warnings)
      .map(warning => textOf(warning) || firstText(recordOf(warning), ['message', 'text']))
      .find(text => text.toLowerCase().includes(slug))
    if (!warning) return
    if (before === undefined && (await readRoster(folder)) === written) await rm(file, { force: true })
    // Keeps changes that others have made meanwhile.
    else
      await changeMarkdown(file, text =>
        text === written ? before : withTeamLine(text, slug, teamLines(before ?? '').get(slug)),
      )
    throw new Error(plain(warning, 200))
  }

  return {
    async roster(id: string): Promise<CampaignRoster> {
      const entry = await index.find(id)
      await tool.resolveCli()
      const [roster, engines, shown, text] = await Promise.all([
        askRoster(entry.folder),
        availableEngines(entry.folder),
        tool.show(entry).catch(() => undefined),
        readRoster(entry.folder),
      ])
      const lines = teamLines(text ?? '')
      const onCampaign = shown ? partyOf(shown.known) : []
      const slugs = new Set([
        ...onCampaign,
        ...recordsOf(roster.team)
          .map(row => row.member)
          .filter(hasText),
      ])
      return {
        team: [...slugs].map(slug => rowOf(slug, lines.get(slug) ?? null, roster, engines)),
        onCampaign,
        engines: engines.map(engine => ({ ...engine, models: engine.models.slice(0, 12) })),
      }
    },

    /** Without an `engine`, the teammate returns to the default. */
    async setMember(id: string, slug: string, engine: string, model: string): Promise<void> {
      const { folder } = await index.find(id)
      if (!LEAD_PATTERN.test(slug)) throw new Error('Pick a teammate.')
      await tool.resolveCli()
      await inTurn(folder, async () => {
        // A line needs a real teammate. If creating one fails, the tool's warning about the line reports it.
        if (engine && !(await isThere(memberFile(folder, slug)))) {
          const create = ['member', 'create', slug, `--role=${nameOf(slug)}`]
          await tool.run(folder, create, { person: true, timeoutMs: 60_000 })
        }
        await writeLine(folder, slug, engine ? await lineFor(folder, engine, model) : undefined)
      })
    },

    async engines(): Promise<CampaignAnswer<'engines'>> {
      await tool.resolveCli()
      const available = await availableEngines(process.cwd())
      const engines = [...ENGINES].flatMap(([id, label]) => {
        if (id === DEFAULT_ENGINE)
          return { id, label, detail: 'Each teammate uses their own pick (Team roster)' }
        const models = available.find(engine => engine.id === id)?.models
        return models ? { id, label, detail: models.slice(0, 2).join(', ') } : []
      })
      return { engines, fallback: DEFAULT_ENGINE }
    },
  }
}

function rowOf(slug: string, line: string | null, roster: Fields, engines: Engine[]): CampaignRosterRow {
  const choiceIn = (row: Fields) => ({ engine: textOf(row.engine) || null, model: textOf(row.model) || null })
  const listed = recordsOf(roster.team).find(({ member }) => member === slug)
  if (listed) {
    const set = line !== null || listed.source !== 'auto'
    return { slug, ...choiceIn(listed), set, job: textOf(listed.job) || null, line }
  }
  const job = jobFor(slug)
  const [pick = {}] = recordsOf(recordsOf(roster.jobs).find(row => (row.job ?? row.key) === job)?.workers)
  return { slug, ...choiceIn(lineEngine(line ?? '', engines) ?? pick), set: line !== null, job, line }
}

/** The tool's own rule for a teammate without a line in the roster. */
function jobFor(slug: string): string {
  if (/research|scout|navigat|search/.test(slug)) return 'search'
  return /valid|review|judge|critic|verif/.test(slug) ? 'review' : 'build'
}

function lineEngine(value: string, engines: Engine[]) {
  const [name = '', ...rest] = value.split(',').map(part => part.trim())
  const engine = engines.find(({ id, tool }) => [id, tool.toLowerCase()].includes(name.toLowerCase()))
  const model = rest.find(part => /^model:/i.test(part))?.replace(/^model:\s*/i, '')
  return engine && { engine: engine.id, model }
}
