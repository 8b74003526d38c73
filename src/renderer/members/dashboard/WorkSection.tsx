import { useMemo } from 'react'
import { useStore } from 'zustand'
import { memberWorkCardBlocks } from '../../../lib/members/workCard/blocks'
import { memberRunSideCard } from '../../../lib/members/workCard/workCard'
import { AppExperienceView } from '../../apps/screen/AppExperienceView'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { memberActorId } from '../../teamHub/state/actorId'
import { memberActionsOf } from '../../teamHub/state/memberActions'
import { memberRunsOf } from '../../teamHub/state/memberRuns'
import { Button, Disclosure } from '../../ui'
import { timeAgo } from '../../ui/timeAgo'
import { memberStreamOf } from '../memberStream'
import { isInSetup, ROLE_IN_SETUP, teammatePresence } from '../roster/presence'
import { useWeeksOfRuns, weekLine } from '../roster/usefulRuns'
import { oneOnOnePrompt } from './oneOnOnePrompt'
import type { TeammateProps } from './TeammateDashboard'
import { orThrow, useOutcome } from './useOutcome'

/** What the teammate is doing, and the switches of its work. */
export function WorkSection({ projectId, projectPath, member }: TeammateProps) {
  const workbench = useWorkbench()
  const { slug, name, deskId, alwaysOn, present, hasRun } = member
  const actorId = memberActorId(projectId, slug)
  const actions = memberActionsOf(workbench)
  const week = weekLine(useWeeksOfRuns(projectPath)?.[slug])
  const { isBusy, attempt, outcome } = useOutcome()
  const isNew = isInSetup(member)
  const hasJob = member.role !== ROLE_IN_SETUP
  const isAsking = member.loopStatus?.state === 'needs_you'
  const act = (request: () => Promise<{ ok: boolean; error?: string }>) =>
    attempt('That did not work. Try again.', () => orThrow(request()).then(() => ''))
  const toggle = () => (alwaysOn.on ? actions.putToSleep : actions.keepWorking)(actorId)
  const meet = () =>
    workbench.chats
      .send(oneOnOnePrompt(name, isNew), [], projectId, deskId)
      .catch(error => act(() => Promise.reject(error)))

  return (
    <>
      <section>
        <p>{teammatePresence(member, present).detail}</p>
        {week && <p>{week}</p>}
        <div className="members-dashboard-actions">
          {(hasJob || alwaysOn.on) && (
            <Button
              size="small"
              look={alwaysOn.on || isNew || isAsking ? 'plain' : 'primary'}
              busy={isBusy}
              onClick={() => act(toggle)}
            >
              {alwaysOn.on ? 'Put to sleep' : 'Keep working'}
            </Button>
          )}
          {/* A run takes minutes; the team's notice tells how it went. */}
          {hasJob && !alwaysOn.on && (
            <Button
              size="small"
              onClick={() => (hasRun ? act(() => actions.stopWork(actorId)) : actions.runMemberTick(actorId))}
            >
              {hasRun ? 'Stop' : 'Run once'}
            </Button>
          )}
          <Button size="small" look={isNew ? 'primary' : 'plain'} onClick={meet}>
            {isNew ? 'Set up in a one-on-one' : 'One-on-one'}
          </Button>
        </div>
        {outcome}
      </section>
      <LatestRun projectId={projectId} member={member} />
    </>
  )
}

function LatestRun({ projectId, member: { slug, name, deskId } }: Omit<TeammateProps, 'projectPath'>) {
  const workbench = useWorkbench()
  const { state } = memberRunsOf(workbench)
  const live = useStore(memberStreamOf(workbench).memberCardsByKey, cards => cards[`${projectId}:${slug}`])
  const lines = useStore(state, ({ activity }) => activity[memberActorId(projectId, slug)])
  const message = useChatState(chats =>
    chats.messagesByThread[deskId]?.findLast(({ meta }) => meta?.memberWorkCard),
  )
  const experience = useMemo(() => {
    // The desk knows how a run really ended, unless there has been another since.
    const deskCard = memberRunSideCard(message) ?? message?.meta?.memberWorkCard
    const card = live && live.startedAt > (deskCard?.updatedAt ?? 0) ? live : (deskCard ?? live)
    return card && { entry: memberWorkCardBlocks(card, name), details: {} }
  }, [live, message, name])
  if (!experience) return null
  return (
    <section>
      <h3>Latest run</h3>
      <AppExperienceView experience={experience} />
      {lines && (
        <Disclosure heading="Activity">
          {lines.map(({ at, status, text }) => (
            <p key={`${at}:${text}`}>
              {timeAgo(at)} · {status} · {text}
            </p>
          ))}
        </Disclosure>
      )}
    </section>
  )
}
