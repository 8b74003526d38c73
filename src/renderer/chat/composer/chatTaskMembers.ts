import type { ProjectTeamMember } from '../../../types'
import { HOME_PLAYER } from '../desks/deskThreads'

type Facts = Pick<ProjectTeamMember, 'slug' | 'canExecute' | 'lifecycle' | 'status'>

const HAS_LEFT = /^(retired|archived|inactive|deleted)$/i

/** Members who can get a task from a chat. */
export const activeChatTaskMembers = <Member extends Facts>(members: Member[]): Member[] =>
  members.filter(
    ({ slug, canExecute, lifecycle = '', status = '' }) =>
      slug !== HOME_PLAYER && canExecute !== false && !HAS_LEFT.test(lifecycle) && !HAS_LEFT.test(status),
  )
