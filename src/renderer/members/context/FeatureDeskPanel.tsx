import type { NuvroLogEntry, ProjectFeatureSummary, ThreadSummary } from '../../../types'
import './featureDeskPanel.css'
import { featureExcerpt, logTime, shortAge } from './contextTexts'
import type { Desk } from './useDesk'

export interface FeatureDeskPanelProps {
  feature: Omit<ProjectFeatureSummary, 'slug'>
  desk: Desk
  threads: readonly Pick<ThreadSummary, 'id' | 'title' | 'updatedAt'>[]
  activeThreadId: string
  onSelectThread: (threadId: string) => void
  onOpenPath: (path: string) => void
}

export const FeatureDeskPanel = ({
  feature,
  desk,
  threads,
  activeThreadId,
  onSelectThread,
  onOpenPath,
}: FeatureDeskPanelProps) => (
  <aside className="members-side members-feature" aria-label={feature.title}>
    <section>
      <h3>Feature file</h3>
      <strong>
        {feature.title}
        {feature.status && <span className="members-chip">{feature.status}</span>}
      </strong>
      <p className="members-feature-excerpt">
        {desk.loading ? 'Loading context…' : featureExcerpt(desk.content)}
      </p>
    </section>
    <section>
      <h3>Pursuits · {threads.length}</h3>
      <div>
        {threads.slice(0, 5).map(({ id, title, updatedAt }) => (
          <button
            key={id}
            type="button"
            aria-current={id === activeThreadId ? 'page' : undefined}
            onClick={() => onSelectThread(id)}
          >
            <span>{title}</span>
            <time>{shortAge(updatedAt)}</time>
          </button>
        ))}
      </div>
    </section>
    <section>
      <h3>Current state</h3>
      <DeskStateCard
        logs={desk.logs}
        empty="Nothing to review yet. The first completed task will create this feature's state."
      />
    </section>
    <section>
      <h3>Files</h3>
      <div>
        {desk.files.slice(0, 8).map(({ name, path, isDir }) => (
          <button key={path} type="button" title={path} onClick={() => onOpenPath(path)}>
            {isDir ? '▸' : '·'} <span>{name}</span>
          </button>
        ))}
        {!desk.loading && desk.files.length === 0 && <p>No feature files yet.</p>}
      </div>
    </section>
  </aside>
)

function DeskStateCard({ logs: [log], empty }: { logs: readonly NuvroLogEntry[]; empty: string }) {
  if (!log)
    return (
      <>
        <strong>No activity yet</strong>
        <p>{empty}</p>
      </>
    )
  const isOpen = log.status === 'needs_followup'
  return (
    <>
      <strong data-warns={isOpen || undefined}>
        {isOpen ? 'Needs follow-up' : 'Ready to continue'}
        <time>{logTime(log)}</time>
      </strong>
      <dl>
        {log.ask && (
          <>
            <dt>Last ask</dt>
            <dd data-short="">{log.ask}</dd>
          </>
        )}
        <dt>{isOpen ? 'Why' : 'Last result'}</dt>
        <dd>
          {isOpen
            ? 'The last turn did not finish cleanly.'
            : log.result || log.preview || 'Progress was recorded.'}
        </dd>
      </dl>
    </>
  )
}
