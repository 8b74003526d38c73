/** What a teammate knows during a talk in the world. */
import type { Message, WorldMember } from '../../../types'

export interface TalkFacts {
  member: WorldMember
  memberText: string
  nowText: string | null
  personName: string
  history: readonly Pick<Message, 'role' | 'text'>[]
  message: string
}

export const systemPromptFor = ({ member, memberText, nowText }: TalkFacts): string =>
  [
    `You are ${member.name}, ${member.role || 'a teammate'}. Speak as yourself in a walkable game. Give warm, specific replies of two to four sentences. Never claim work or events that you have not observed.`,
    `Teammate profile:\n${memberText.slice(0, 12_000)}`,
    `Current notes:\n${(nowText ?? '').slice(0, 6000)}`,
  ].join('\n\n')

export function promptFor({ history, message, personName }: TalkFacts): string {
  const turns = history
    .filter(({ role, text }) => text && (role === 'user' || role === 'assistant'))
    .slice(-8)
    .map(({ role, text = '' }) => `${role === 'assistant' ? 'Teammate' : personName}: ${text.slice(0, 3000)}`)
  return [...turns, `${personName}: ${message}`].join('\n\n')
}
