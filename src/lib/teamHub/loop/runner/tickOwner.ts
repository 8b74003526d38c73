/** The member who would do a tick. Undefined for an owner who is no member. */
import { existsSync } from 'node:fs'
import { memberProfilePath } from '../../../members/memberFiles'
import { actionFailure } from '../actions/failures'
import type { LoopTickAction } from './types'

const MEMBER_ACTOR = /^member:[^:]+:([a-z\d][\w-]*)$/i

export function tickOwner({ ownerActorId }: LoopTickAction, projectPath: string): string | undefined {
  const slug = MEMBER_ACTOR.exec(ownerActorId.trim())?.[1]
  return slug && existsSync(memberProfilePath(projectPath, slug)) ? slug : undefined
}

export const ownerIsNoMember = ({ ownerActorId, goalLine, title }: LoopTickAction): Error =>
  actionFailure(
    `loop tick owner ${ownerActorId || 'unknown'} has no nuvro/team/<slug>/MEMBER.md; skipping mint for goal: ${goalLine || title}`,
    { code: 'owner_not_member' },
  )
