/** The state of the project's batch of pull requests. Nothing for a project without a batch. */
import { SOURCE_TASK } from '../../../lib/companyShape/batch'
import { batchOverview, hasBatch } from '../../../lib/companyShape/batchOverview'
import { CopyButton } from '../../chat/markdown'
import { Dot, Section } from '../board/marks'
import type { ProjectSignals } from '../state/signals'
import './batchStatus.css'

const TITLE = 'Pull request batch'

export function BatchStatus({ companyShape, reviewInbox }: ProjectSignals) {
  // After a failed read, a waiting decision still tells that there is a batch.
  if (companyShape?.error && reviewInbox?.items.some(({ sourceTask }) => sourceTask === SOURCE_TASK))
    return (
      <Section title={TITLE}>
        <small title={companyShape.error}>Could not read where it stands. Trying again in a minute.</small>
      </Section>
    )
  if (!hasBatch(companyShape)) return null

  const { progress, headline, detail, answers, lanes, next } = batchOverview(companyShape)
  return (
    <Section title={TITLE} note={progress}>
      <div className="team-hub-batch-status">
        <p>{headline}</p>
        <small>{detail}</small>
        {answers.length > 0 && (
          <ul aria-label="Answers" className="team-hub-batch-answers">
            {answers.map(({ label, command }) => (
              <li key={label} title={command}>
                <span>{label}</span>
                <CopyButton label={`Copy the command for "${label}"`} text={command} />
              </li>
            ))}
          </ul>
        )}
        {lanes.length > 0 && (
          <ul aria-label="Lanes">
            {lanes.map(({ id, isReady, state, blockers }) => (
              <li key={id} title={blockers || undefined}>
                <Dot tone={isReady ? 'success' : 'dim'} />
                <span>{id}</span>
                <small>{state}</small>
              </li>
            ))}
          </ul>
        )}
        <figure>
          <figcaption>
            <small>Next: {next.label}</small>
            <CopyButton label="Copy the next safe command" text={next.command} />
          </figcaption>
          <code>
            {next.command.split(/(?<= )/).map((word, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a word is its place
              <span key={at}>{word}</span>
            ))}
          </code>
        </figure>
      </div>
    </Section>
  )
}
