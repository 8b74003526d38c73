/** The day so far: decisions that wait, work that is going on, and what has ended. */
import { useMemo } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { isActive } from '../../../lib/teamHub/model/runs/runFacts'
import type { ReviewInboxItem } from '../../../types'
import { documentsOf } from '../../docs'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { Dot, Section } from '../board/marks'
import { humanizeWorkLine } from '../board/workLines'
import { HeartbeatBar } from '../pulse/HeartbeatBar'
import { type HeartbeatPost, heartbeatOfProject, openFeedClaims } from '../pulse/heartbeat'
import { formatPulseAge } from '../pulse/pulseAge'
import { memberActorId } from '../state/actorId'
import { runActionsOf } from '../state/runActions'
import { teamPanelOf } from '../state/teamPanel'
import type { Hub } from '../useHub'
import { BatchStatus } from './BatchStatus'
import { reviewInboxPacketPrompt } from './reviewInboxPrompt'
import { HubRunRow } from './runs'

export function Today({ hub, onOpenMember }: { hub: Hub; onOpenMember(actorId: string): void }) {
  const workbench = useWorkbench()
  const { project, team, model, rows, signals } = hub
  const { today, reviewInbox, scoreboard } = signals
  const heartbeat = useMemo(() => {
    const working = new Set(rows.filter(row => row.state === 'Working').map(row => row.actorId))
    if (today && !today.error)
      return heartbeatOfProject(today, team ?? [], slug => working.has(memberActorId(project.id, slug)))
  }, [today, team, rows, project.id])
  const { claims, recentResults, recentFailed } = openFeedClaims(heartbeat?.feedPosts ?? [])
  const running = model.runs.filter(isActive)
  const open = (slug = '') => onOpenMember(memberActorId(project.id, slug))

  const talkThrough = (item: ReviewInboxItem) =>
    workbench.chats
      .send(reviewInboxPacketPrompt(item, signals.companyShape), [], project.id, '', {
        threadTitle: item.title,
      })
      .catch(error => teamPanelOf(workbench).setCommandNotice(messageOf(error, 'Could not start the chat.')))

  const ended = (post: HeartbeatPost, hasFailed: boolean) => (
    <button key={post.id} type="button" className="team-hub-item" onClick={() => open(post.agent_id)}>
      <Dot tone={hasFailed ? 'danger' : 'success'} />
      <span className="team-hub-stack">
        <span className="team-hub-two-lines">{humanizeWorkLine(post.content)}</span>
        <small>
          {post.agent_name} · {hasFailed ? 'Failed' : 'Done'} · {formatPulseAge(post.created_at)}
        </small>
      </span>
    </button>
  )

  return (
    <div className="team-hub-today">
      <Section
        title="Today"
        note={
          scoreboard && !scoreboard.error && scoreboard.accepted > 0 && `You accepted ${scoreboard.accepted}`
        }
      >
        {heartbeat ? (
          <HeartbeatBar {...heartbeat} lastFeedFetchAt={today?.fetchedAt} />
        ) : (
          today !== undefined && <small>Could not read today's work. Trying again in a minute.</small>
        )}
      </Section>
      {reviewInbox && (reviewInbox.error || reviewInbox.items.length > 0) && (
        <Section title="Your decision" note={reviewInbox.items.length || undefined}>
          {reviewInbox.error && (
            <small>Could not read the decisions that wait. Trying again in a minute.</small>
          )}
          {reviewInbox.items.map(item => (
            <article key={item.id} className="team-hub-card" data-tint="accent">
              <strong className="team-hub-two-lines">{item.title}</strong>
              <small className="team-hub-two-lines">{item.recommendation || item.decisionNeeded}</small>
              <div className="team-hub-buttons">
                <Button
                  size="small"
                  onClick={() => documentsOf(workbench).openMarkdownPath(`${project.path}/${item.path}`)}
                >
                  Read
                </Button>
                <Button size="small" onClick={() => talkThrough(item)}>
                  Talk it through
                </Button>
              </div>
            </article>
          ))}
        </Section>
      )}
      <BatchStatus {...signals} />
      <Section
        title="Going on now"
        note={running.length + claims.length || undefined}
        data-team-hub-task-chats="true"
      >
        {running.map(run => (
          <HubRunRow
            key={run.id}
            run={run}
            onOpen={() => hub.openRuns([run.id])}
            onStop={() => runActionsOf(workbench).stopRun(run)}
          />
        ))}
        {claims.map(({ id, agentId, agentName, preview, startedAt }) => (
          <button key={id} type="button" className="team-hub-item" onClick={() => open(agentId)}>
            <Dot tone="success" />
            <span className="team-hub-stack">
              <span>{preview}</span>
              <small>
                {agentName} · {formatPulseAge(startedAt)}
              </small>
            </span>
          </button>
        ))}
        {running.length + claims.length === 0 && <small>No task is running.</small>}
      </Section>
      {recentResults.length + recentFailed.length > 0 && (
        <Section title="Latest">
          {recentFailed.map(post => ended(post, true))}
          {recentResults.map(post => ended(post, false))}
        </Section>
      )}
    </div>
  )
}
