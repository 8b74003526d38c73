/** The tool's files in a campaign's folder: its members, and the goals and results of its missions. */
import { access } from 'node:fs/promises'
import { join } from 'node:path'
import type { CampaignTeammate, MissionNote } from '../../../types'
import { ifMissing } from '../../base/errors'
import { recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { readdir, readJsonLinesFile, readText, readTextOrEmpty } from '../../projects/ownFiles'
import { LEAD_PATTERN, plain } from './words'

export const memberFile = (folder: string, slug: string) => join(folder, 'nuvro/team', slug, 'MEMBER.md')

/** Throws if the file can't be checked, which doesn't mean that it is missing. */
export const isThere = async (file: string): Promise<boolean> =>
  (await access(file).then(() => true, ifMissing)) ?? false

export async function teamOf(folder: string): Promise<CampaignTeammate[]> {
  const names = await readdir(join(folder, 'nuvro/team')).catch(() => [])
  const slugs = names.filter(name => LEAD_PATTERN.test(name)).sort()
  const team = await Promise.all(
    slugs.map(async slug => {
      const lines = (await readText(memberFile(folder, slug)).catch(() => null))?.split('\n')
      if (!lines) return []
      const field = (name: string) =>
        lines
          .find(line => line.startsWith(`${name}:`))
          ?.slice(name.length + 1)
          .trim()
          .replace(/^["']|["']$/g, '')
      const description = field('description')
      return { slug, role: plain(field('role') || description, 60), about: plain(description, 200) }
    }),
  )
  return team.flat().slice(0, 24)
}

/** By mission id. Unreadable ledgers and receipts are skipped. */
export async function missionNotes(folder: string, ids: string[]): Promise<Map<string, MissionNote>> {
  if (ids.length === 0) return new Map()
  const ledger = await readJsonLinesFile(join(folder, '.nuvro/state/missions.jsonl')).catch(() => [])
  const newest = new Map(ledger.map(line => [textOf(line.id), line]))
  const notes = [...newest]
    .filter(([id]) => ids.includes(id))
    .map(async ([id, line]): Promise<[string, MissionNote]> => {
      const receipt = textOf(line.receipt_path) || null
      const report = receipt && (await reportIn(join(folder, receipt)))
      const [objective, next] = [plain(line.objective, 300), plain(line.last_next_push, 280)]
      return [id, { objective, next, receipt, check: textOf(line.verifier), ...(report && { report }) }]
    })
  return new Map(await Promise.all(notes))
}

async function reportIn(receiptFile: string): Promise<string> {
  const receipt = jsonOf(await readTextOrEmpty(receiptFile))
  const at = (...path: string[]) => path.reduce((value: unknown, name) => recordOf(value)[name], receipt)
  return plain(at('result', 'tick', 'claude', 'summary') || at('render', 'card', 'headline'), 400)
}
