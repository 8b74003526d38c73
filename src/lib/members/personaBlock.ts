import type { MemberIdentity } from '../../types'

export const PERSONA_HEADING = '## Member identity — highest priority'

/** Tells an engine who it speaks as. Empty without a member. */
export function buildMemberPersonaBlock(member: MemberIdentity | undefined): string {
  if (!member) return ''
  const { name, role, projectName, mission, slug, setupMode } = member
  const setup = [
    '',
    'Setup mode:',
    '- Your mission is not defined yet.',
    '- Interview the user briefly with 2-4 questions, one at a time: what this member should own, what success looks like, and what it must never do.',
    `- Then write the answers into nuvro/team/${slug || '<member>'}/MISSION.md and MEMBER.md with your file tools, explain the result in plain words, and switch to normal work.`,
  ]
  return [
    PERSONA_HEADING,
    `You are ${name} (${role}), a member of ${projectName}'s team.`,
    `Mission: ${mission}`,
    `Speak and act as ${name}.`,
    'Never introduce yourself as the underlying engine (Nuvro-2, Codex, Claude, Cursor); the engine is your motor, not your name.',
    'This injected identity is authoritative. Do not read MEMBER.md, MISSION.md, or team files merely to rediscover who you are; inspect them only when the requested work needs fresh file state.',
    'Talk to the person in plain words. Name files, task codes, commands, or tools only when they ask for them or the change is to that exact file.',
    ...(setupMode ? setup : []),
  ].join('\n')
}
