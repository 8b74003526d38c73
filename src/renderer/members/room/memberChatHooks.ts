/** What a chat with a teammate has beyond other chats. */

import { NEW_GOAL_FIX } from '../../../lib/memberRuns/story/waitReason'
import { memberFeedbackInboxHoldText } from '../../../lib/members/desk/feedbackItem'
import { memberThreadLabel } from '../../../lib/members/deskKey'
import type { ChatHooks } from '../../chat/model'
import type { Workbench } from '../../frame'
import { memberRunsOf } from '../../teamHub/state/memberRuns'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { isHelloMessage, memberFirstMeetingPrompt } from '../hiring/firstMeeting'
import { finishMemberStreamMessage, hasEnded } from '../runs/finishStream'

export function memberChatHooks(workbench: Workbench): ChatHooks {
  const { bridge, projects } = workbench
  const panel = teamPanelOf(workbench)
  const runs = memberRunsOf(workbench)
  return {
    showWorkCard(projectId, card) {
      const before = runs.cardOf(projectId, card.slug)
      runs.setCard(projectId, card.slug, card)
      if (before?.status !== card.status) void panel.reloadProjectTeam(projectId)
    },

    // Whether a run that hasn't ended still goes on is asked when its chat is shown.
    finishStream: message => (hasEnded(message) ? finishMemberStreamMessage(message) : message),

    async noteFor({ projectId, context, history }) {
      const slug = context?.teamMember
      // A first answer that failed is still followed by the first meeting.
      const hasMet = history.some(({ turnOutcome }) => turnOutcome === 'done' || turnOutcome === 'needs_you')
      if (!slug || hasMet || !isHelloMessage(history[0])) return undefined
      const name = panel.findMember(projectId, slug)?.name ?? memberThreadLabel(slug)
      return memberFirstMeetingPrompt(name, slug)
    },

    /** A teammate's runs know nothing of its chat. What is said to one that waits, or is at work, is passed on to them. */
    async turnSaved({ projectId, context, userText, history, staysOnDevice }) {
      const slug = context?.teamMember
      const projectPath = projects.find(projectId)?.path
      // What stays on the device must not reach the engine of the runs.
      if (!slug || !projectPath || staysOnDevice) return
      const { on, running, pausedReason } = panel.findMember(projectId, slug)?.alwaysOn ?? {}
      const isAwaited = (on && (running || pausedReason)) || history.at(-1)?.text?.includes(NEW_GOAL_FIX)
      if (isAwaited) {
        const text = memberFeedbackInboxHoldText(userText, [])
        const { ok } = await bridge
          .writeMemberFeedbackInbox({ projectPath, slug, text })
          .catch(() => ({ ok: false }))
        if (!ok) panel.setCommandNotice('Could not pass your message on to the next run. Send it again.')
      }
      // In a chat a teammate may have rewritten its own role and mission.
      await panel.reloadProjectTeam(projectId)
    },
  }
}
