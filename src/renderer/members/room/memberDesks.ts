/** Finds the desk that the team chat shows for a teammate. That of the product's own assistant is the project's home chat. */
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { finiteNumber, recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { Message } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { DEFAULT_MEMBER, deskThreadsOf } from '../../chat/desks/deskThreads'
import { perWindow } from '../../frame'
import { nuvroSays, projectStartMessage } from '../../onboarding/messages'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { windowStorage } from '../../windowStorage'
import { buildAwayReviewMessage, isReviewDue } from './awayReview'

const VISITS_KEY = 'tarquen:home-visits:v1:'
const WELCOME =
  "Hi, I'm Nuvro. Tell me what you want done, and I'll do it or hand it to the right teammate.\n\nWhen a job keeps coming back, hire someone for it in the sidebar."
const SIGNED_OUT =
  'You are not signed in. Claude Code and Codex work without an account, once they are on this computer.'

export const memberDesksOf = perWindow(workbench => {
  const { chats, engines } = workbench
  const panel = teamPanelOf(workbench)
  const share = createSingleFlights<string | undefined>()

  /** Answers the desk's thread id; nothing when it can't be read. */
  const resolveTeamMemberThread = (projectId: string, slug = DEFAULT_MEMBER) =>
    share(`${projectId}:${slug}`, async () => {
      const isHome = slug === DEFAULT_MEMBER
      const title = isHome ? 'Nuvro' : panel.findMember(projectId, slug)?.name
      const threadId = await deskThreadsOf(workbench).openMemberDeskThread(projectId, slug, { title })
      // If another window has the chat, that window does this.
      if (threadId && isHome) await visitHome(projectId, threadId).catch(() => {})
      return threadId
    })

  async function visitHome(projectId: string, threadId: string): Promise<void> {
    const { messagesByThread, backendByThread } = chats.state.getState()
    const messages = messagesByThread[threadId] ?? []
    if (messages.length === 0)
      await chats.editMessages(projectId, threadId, said => (said.length > 0 ? said : [welcome(projectId)]))
    // An unused home chat follows the engine that the person has chosen since.
    const { backend } = engines.state.getState().defaults
    const isOnFirstEngine = backendByThread[threadId] === 'nuvro2-pro' && backend !== 'nuvro2-pro'
    if (isOnFirstEngine && !messages.some(({ role }) => role === 'user'))
      await chats.saveEngineChoice(projectId, threadId, { backend })
    await tellWhatWasMissed(projectId, threadId)
  }

  function welcome(projectId: string): Message {
    const { projects } = workbench
    if (projects.takeCreated(projectId)) return projectStartMessage(projects.find(projectId)?.name ?? '')
    const { config } = accountOf(workbench).state.getState()
    return nuvroSays(config && !isSignedIn(config) ? `${WELCOME}\n\n${SIGNED_OUT}` : WELCOME)
  }

  async function tellWhatWasMissed(projectId: string, threadId: string): Promise<void> {
    const visits = { ...readVisits(projectId), now: Date.now() }
    noteHomeVisit(projectId)
    if (!isReviewDue(visits)) return
    await panel.reloadTaskProjection(projectId)
    const tasks = panel.state.getState().taskProjectionByProject[projectId]?.tasks ?? []
    const review = buildAwayReviewMessage(tasks, visits)
    if (!review) return
    await chats.editMessages(projectId, threadId, said => [...said, review])
    noteHomeVisit(projectId, { lastSummaryAt: visits.now })
  }

  return { resolveTeamMemberThread }
})

function noteHomeVisit(projectId: string, more?: { lastSummaryAt: number }): void {
  const visits = { ...readVisits(projectId), lastSeenAt: Date.now(), ...more }
  windowStorage.write(VISITS_KEY + projectId, JSON.stringify(visits))
}

function readVisits(projectId: string) {
  const { lastSeenAt, lastSummaryAt } = recordOf(jsonOf(windowStorage.read(VISITS_KEY + projectId) ?? ''))
  return { lastSeenAt: finiteNumber(lastSeenAt) ?? 0, lastSummaryAt: finiteNumber(lastSummaryAt) ?? 0 }
}
