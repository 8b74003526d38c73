/** The person's talk with one teammate. A confirmed instruction becomes a lesson for the tool's planner. */
import { join } from 'node:path'
import type { CampaignAnswer, CampaignView, MissionNote } from '../../../../types'
import { messageOf } from '../../../base/errors'
import { listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { appendFile, mkdir } from '../../../projects/ownFiles'
import { missionNotes, teamOf } from '../campaignFolder'
import type { CampaignIndex } from '../campaignIndex'
import { type CampaignTool, withLists } from '../campaignTool'
import { LEAD_PATTERN, nameOf, plain } from '../words'
import type { AskModel } from './askModel'

export interface OneOnOnesNeeds {
  tool: CampaignTool
  index: CampaignIndex
  askModel: AskModel
  now: () => number
}

const RULE_LINE = /^\s*RULE:/i

export function createOneOnOnes({ tool, index, askModel, now }: OneOnOnesNeeds) {
  return {
    async talk(
      id: string,
      member: string,
      words: unknown,
      history: unknown,
    ): Promise<CampaignAnswer<'talk'>> {
      const entry = await index.find(id)
      const message = trimmedTextOf(words).slice(0, 1000)
      if (!message || !LEAD_PATTERN.test(member)) throw new Error('Say something first.')
      // If the tool can't show the campaign, the teammate can still talk about the folder.
      const campaign = withLists((await tool.show(entry).catch(() => undefined))?.campaign)
      const missionIds = campaign.missions.map(mission => mission.id)
      const [notes, team] = await Promise.all([missionNotes(entry.folder, missionIds), teamOf(entry.folder)])
      const about = team.find(({ slug }) => slug === member)?.about ?? ''

      const prompt = talkPrompt({ member, about, campaign, notes, history, message })
      const answer = await askModel(entry.folder, prompt).catch(error => {
        throw new Error(messageOf(error, `${nameOf(member)} could not answer right now.`))
      })
      const lines = answer.split('\n')
      const ruleAt = lines.findIndex(line => RULE_LINE.test(line))
      return {
        reply: plain(lines.filter((_, at) => at !== ruleAt).join(' '), 700),
        rule: plain(lines[ruleAt]?.replace(RULE_LINE, '').trim(), 240),
      }
    },

    async note(id: string, words: unknown): Promise<void> {
      const folder = join((await index.find(id)).folder, 'nuvro/campaigns', id)
      const rule = plain(words, 240)
      if (!rule) throw new Error('The rule is empty.')
      await mkdir(folder, { recursive: true })
      const today = new Date(now()).toISOString().slice(0, 10)
      await appendFile(join(folder, 'lessons.md'), `- ${rule} (one-on-one, ${today})\n`)
    },
  }
}

interface Talk {
  member: string
  about: string
  campaign: CampaignView
  notes: Map<string, MissionNote>
  history: unknown
  message: string
}

function talkPrompt({ member, about, campaign, notes, history, message }: Talk): string {
  const { owner, title, bet, judge, last_judge, missions } = campaign
  const reports = missions.map(({ id, member, status, outcome }) => {
    const { objective, report } = notes.get(id) ?? {}
    return `- ${objective || id} (${[member, status, outcome].filter(Boolean).join(', ')}): ${report || 'no report yet'}`
  })
  const turns = listOf(history)
    .slice(-8)
    .map(recordOf)
    .map(({ who, text }) => `${textOf(who).slice(0, 40)}: ${plain(text)}`)
    .filter(line => line.length > 3)
  const introduction = [
    `You are ${member}, on the team of a Nuvro campaign that works in this folder.`,
    member === owner && 'You lead it.',
    about && `Your job: ${about}`,
  ]
  const lastResult = last_judge?.passed ? 'passes' : 'fails'

  return [
    introduction.filter(Boolean).join(' '),
    `Goal: ${title}`,
    `Hypothesis: ${bet?.text || 'none yet'}${bet?.wrong_if ? ` (disproved if ${bet.wrong_if})` : ''}`,
    `Done when this test passes: ${judge}. Last result: ${last_judge ? lastResult : 'not run'}.`,
    'Use these words with the person: question, hypothesis, disproved if, test, missions, result. They may be a student who is new to research, so explain any other term in a few plain words.',
    'Missions so far:',
    reports.join('\n') || '- none yet',
    '',
    ...(turns.length > 0 ? ['', 'The conversation so far:', ...turns] : []),
    '',
    `The person you work for, the human on the team, now says: "${message}"`,
    '',
    'Answer in two to four short, plain sentences, like a teammate. You may read files in the folder. No lists, no jargon, no code or function names: say what a thing does instead.',
    'If they are giving direction about how the team should work, end with one final line exactly in this form:',
    'RULE: <that direction as one short rule the team follows from the next mission>',
  ].join('\n')
}
