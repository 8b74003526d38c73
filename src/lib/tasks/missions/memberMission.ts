/** A member that keeps working needs a north star, or each of its runs stops to ask for one. */
import { join } from 'node:path'
import { ellipsize } from '../../base/text/plainText'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { type MissionRepair, repairMemberMission } from '../../members/hiring/missionRepair'
import { memberFolder, memberProfilePath } from '../../members/memberFiles'
import { readTextUnlessMissing } from '../../projects/ownFiles'

const LONGEST_SHOWN = 220

export interface MemberMissionNeeds {
  changeMarkdown: MarkdownStore['changeMarkdown']
  postMemberNote: (root: string, slug: string, text: string, kind: string) => Promise<unknown>
}

export function createMemberMissionRepair({ changeMarkdown, postMemberNote }: MemberMissionNeeds) {
  /** Rejects when a file is there and can't be read: what it holds must not be written over. */
  return async function ensureAlwaysOnMemberMission(root: string, slug: string): Promise<MissionRepair> {
    const missionPath = join(memberFolder(root, slug), 'MISSION.md')
    const memberText = await readTextUnlessMissing(memberProfilePath(root, slug))
    let repair!: MissionRepair
    const isNeeded = () => repair.action === 'heading' || repair.action === 'create'
    await changeMarkdown(missionPath, text => {
      repair = repairMemberMission({ missionText: text ?? null, memberText, slug })
      return isNeeded() ? repair.text : undefined
    })
    if (!isNeeded()) return repair
    // The note may be missing.
    await postMemberNote(root, slug, noteOn(repair, slug), 'member_mission_note').catch(() => {})
    return repair
  }
}

function noteOn({ action, northStar }: MissionRepair, slug: string): string {
  const shown = ellipsize(northStar, LONGEST_SHOWN, '...')
  return action === 'create'
    ? `I had no written mission, so I wrote one from my role: "${shown}" Edit nuvro/team/${slug}/MISSION.md any time to steer me.`
    : `My mission was written but not marked, so I marked it and can start: "${shown}"`
}
