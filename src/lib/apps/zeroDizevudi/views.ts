/** Campaigns for the screen: the list, and one campaign with all details. */
import { basename } from 'node:path'
import type { CampaignDetail, CampaignRow, CampaignView, MissionNote, TurnCard } from '../../../types'
import { messageOf } from '../../base/errors'
import { missionNotes, teamOf } from './campaignFolder'
import type { CampaignIndex, IndexEntry } from './campaignIndex'
import type { CampaignTool } from './campaignTool'
import { DEFAULT_ENGINE, engineOf } from './engines'
import { activityOf, logFileOf, RECENT_LINES, readLogEnd, stopOf } from './runLog'
import { isRunning, nameOf } from './words'

export interface ViewsNeeds {
  tool: CampaignTool
  index: CampaignIndex
  isAlive: (entry: IndexEntry) => Promise<boolean>
  logDir: string
}

export function createViews({ tool, index, isAlive, logDir }: ViewsNeeds) {
  async function rowOf(entry: IndexEntry): Promise<CampaignRow> {
    const names = { id: entry.id, folderName: basename(entry.folder) }
    try {
      return { ...names, campaign: (await tool.show(entry)).campaign, working: await isAlive(entry) }
    } catch (error) {
      return { ...names, campaign: null, working: false, error: messageOf(error) }
    }
  }

  return {
    list: async () => ({ campaigns: await Promise.all((await index.entries()).slice(0, 24).map(rowOf)) }),

    async view(id: string): Promise<CampaignDetail> {
      const entry = await index.find(id)
      const { folder } = entry
      // Checked first: if the run ended in between, its mission would look stuck.
      const working = await isAlive(entry)
      const { campaign, known, next } = await tool.show(entry)
      const missionIds = known.missions.map(mission => mission.id)
      const [notes, team, lines] = await Promise.all([
        missionNotes(folder, missionIds),
        teamOf(folder),
        readLogEnd(logFileOf(logDir, id), { findsStop: !working }).catch(() => []),
      ])
      return {
        ...{ id, folder, folderName: basename(folder), working, campaign, next, team },
        missions: missionIds.map(id => ({ id, ...notes.get(id) })),
        turn: turnCards(known, notes).filter(
          ({ kind, key }) => kind === 'decide' || !entry.seen.includes(key),
        ),
        engine: engineOf(entry.engine) ?? DEFAULT_ENGINE,
        shifts: entry.shifts === true,
        live: working ? lines.slice(-8) : [],
        activity: activityOf(lines.slice(-RECENT_LINES)).slice(-8),
        stopped: working ? null : stopOf(lines, known.missions.some(isRunning)),
      }
    },
  }
}

function turnCards(campaign: CampaignView, notes: Map<string, MissionNote>): TurnCard[] {
  const { asks, missions, state, stop_reason, title } = campaign
  const cards = asks.map(
    ({ id, question }): TurnCard => ({ key: `ask:${id}`, kind: 'decide', askId: id, text: question }),
  )
  const learn = (key: string, text: string) => cards.push({ key: `learn:${key}`, kind: 'learn', text })
  for (const { id, status, member, outcome } of missions) {
    const report = notes.get(id)?.report
    if (status === 'ended' && report)
      learn(id, `${nameOf(member)} finished a mission (${outcome ?? 'ended'}): ${report}`)
  }
  if (state === 'done')
    learn(
      'done',
      stop_reason === 'judge_passed' ? `The test passes now. “${title}” is done.` : `“${title}” is closed.`,
    )
  return cards
}
