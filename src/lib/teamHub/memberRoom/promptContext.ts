/** What an engine reads in a member's room: who it is, how it works, and where things stand. */

import type {
  LinkedTaskState,
  MemberIdentity,
  Message,
  NuvroContext,
  ProjectMemberLoopStatus,
} from '../../../types'
import { pluralize } from '../../base/text/pluralize'
import { CAN_HAND_OFF } from '../../members/handoffLines'
import { buildMemberPersonaBlock } from '../../members/personaBlock'
import { cut } from '../commander/text'
import { joinParts } from '../model/shared/text'
import { buildMemberIdentity, type KnownMember } from './identity'
import { compressMemberRoomMessages, roomMessageText } from './roomMemory'

export interface MemberRoom {
  context?: NuvroContext
  member?: KnownMember
  messages?: readonly Message[]
  projectName?: string
  projectPath?: string
  threadId?: string
  linkedTasks?: readonly LinkedTaskState[]
  omitMessageIds?: readonly string[]
  /** Why the engine can't pass work on. If missing, it has a shell here, and our tools. */
  cannotDelegate?: string
}

const CONTRACT = [
  'Operating contract:',
  '- Treat this chat as the always-on member room; keep direction and follow-up here.',
  '- Follow the member mission and current goal. If the user gives a new goal, turn it into durable goal/task truth before execution.',
  '- Route execution and proof to linked Nuvro tasks or member receipts; report done, failed, or needs you back in this room.',
  '- Use the latest loop/wake state before asking the user for status.',
]

const DELEGATION = [
  'Delegation:',
  `- ${CAN_HAND_OFF}`,
  '- Dispatch bounded helpers from the project root when useful.',
  '- Long builds: codex exec --dangerously-bypass-approvals-and-sandbox --output-last-message <file> "<task>"',
  '- Quick edits: cursor-agent --trust -p "<task>"',
  '- Fast lookups: grok --always-approve -p "<question>"',
  '- Cheap validation: claude -p --model claude-haiku-5-5 "<check>"',
  '- Verify helper output before claiming done. Stage only owned files; never use git add -A.',
]

/** Undefined unless it is a member's chat. */
export function roomIdentity({
  context,
  member,
  messages,
  projectName,
}: MemberRoom): MemberIdentity | undefined {
  const slug = context?.teamMember || member?.slug
  if (!slug) return undefined
  return buildMemberIdentity({
    member: member ?? { slug, name: slug.replace(/[-_]+/g, ' ') },
    messages,
    projectName,
  })
}

export const buildMemberRoomPromptContext = (room: MemberRoom): string =>
  joinParts(Object.values(memberRoomParts(room)), '\n')

/** By topic, since some parts change from turn to turn and others hardly ever. */
export function memberRoomParts(room: MemberRoom): Record<string, string> {
  const { context = {}, member, projectName, projectPath, threadId, cannotDelegate } = room
  const identity = roomIdentity(room)
  if (!identity) return {}
  const linked = (room.linkedTasks ?? context.linkedTasks ?? []).length
  const brief = context.compressedBrief?.trim()
  const part = (...lines: (string | false | undefined)[]) => joinParts(lines, '\n')
  return {
    member: buildMemberPersonaBlock(identity),
    room: part(
      '## Alive Member Room',
      `Canonical room: ${identity.name} (${context.teamMember || identity.slug})${projectName ? ` in ${projectName}` : ''}.`,
      `Role: ${identity.role}.`,
      projectPath && `Project path: ${projectPath}.`,
      threadId && `Stable desk: ${threadId}.`,
    ),
    'standing memory': part(
      brief && `Standing memory (compressed from ${Math.max(0, context.compactedTurns ?? 0)} earlier turns):`,
      brief,
    ),
    contract: part(
      ...CONTRACT,
      linked > 0
        ? `- Linked task ledger attached: ${pluralize(linked, 'task')}.`
        : '- No linked task yet; create one when the user asks for executable work.',
      ...(cannotDelegate ? [`- ${cannotDelegate}`] : DELEGATION),
    ),
    loop: part('Current loop state:', ...loopLines(member?.loopStatus)),
    [ROOM_MEMORY]: part('Auto-compact room memory:', memoryLines(room) || '- No prior member-room messages.'),
  }
}

/** Left out for a session, which has heard what was said. */
export const ROOM_MEMORY = 'room memory'

function loopLines(loop?: ProjectMemberLoopStatus | null): string[] {
  if (!loop) return ['- Loop: no live loop status yet.']
  const details = Object.entries({
    Goal: loop.goal,
    Now: loop.now,
    'Latest proof': loop.proof,
    Blocker: loop.blocker,
    'Latest wake': joinParts([cut(loop.wakeDecision, 120), cut(loop.wakeReason, 120)], ' / '),
    'Next command': loop.wakeNextCommand,
    Receipt: loop.wakeReceiptPath || loop.receiptPath,
  }).flatMap(([label, value]) => (cut(value) ? `- ${label}: ${cut(value)}` : []))
  return [
    `- Loop: ${loop.state}; lease ${loop.leaseStatus}${loop.running ? '; running now' : ''}.`,
    ...details,
  ]
}

const memoryLines = ({ messages = [], omitMessageIds = [] }: MemberRoom) =>
  compressMemberRoomMessages('prompt', messages, 2600, 8)
    .slice(-12)
    .filter(({ id }) => !omitMessageIds.includes(id))
    .map(
      message => `- ${joinParts([message.role, message.statusLabel], ' ')}: ${cut(roomMessageText(message))}`,
    )
    .filter(line => !/:\s*$/.test(line))
    .join('\n')
