import { BadgeCheck, Check, CircleAlert, CircleDashed, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { FeedCard, FeedTaskCheck } from '../../../lib/feed/view/records'
import { checkLabel, checksSummary, hasFailed } from '../../../lib/feed/view/words/checks'
import { plainProofLine } from '../../../lib/feed/view/words/plainWords'
import { Age } from '../parts'
import { useFeed } from '../sessionContext'

/** One sentence on how a result was checked; on an opened card, each check. */
export function CardProof({ card, expanded }: { card: FeedCard; expanded: boolean }) {
  const { checks = [], summary = null } = card.proof ?? {}
  const proofLine = plainProofLine(summary)
  const hasPassed = checks.length > 0 && checks.every(({ passed }) => passed)
  const Icon = hasPassed ? BadgeCheck : checks.some(hasFailed) ? CircleAlert : CircleDashed
  return (
    <>
      {card.proof && (
        <p
          className="feed-note feed-proof"
          data-tone={hasPassed ? 'success' : checks.some(hasFailed) ? 'danger' : undefined}
        >
          <Icon /> {proofLine} {(checks.length > 0 || !proofLine) && checksSummary(checks)}
        </p>
      )}
      {expanded && checks.length > 0 && (
        <ul className="feed-checks" aria-label="Checks">
          {checks.map((check, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: checks have no id, and names repeat
            <li key={at} title={check.name}>
              {check.passed ? <Check /> : hasFailed(check) ? <X /> : <CircleDashed />}
              {checkLabel(check)}: {check.passed ? 'passed' : hasFailed(check) ? 'failed' : 'unconfirmed'}
            </li>
          ))}
        </ul>
      )}
      {expanded && card.source.type === 'task' && <SavedCheck card={card} />}
    </>
  )
}

function SavedCheck({ card }: { card: FeedCard }) {
  const { client } = useFeed()
  /** Undefined while it is read. A changed card reads it again. */
  const [check, setCheck] = useState<FeedTaskCheck | null>()
  useEffect(() => {
    let isCurrent = true
    void client.taskCheck(card.source.id).then(found => isCurrent && setCheck(found))
    return () => {
      isCurrent = false
    }
  }, [client, card])
  if (!check)
    return (
      check === null &&
      !card.proof && <p className="feed-note">This task has no saved check that still holds.</p>
    )
  return (
    <figure className="feed-visual" data-visual="code">
      <p className="feed-note">
        {check.passed ? 'The saved check passed' : 'The saved check failed'} <Age at={check.at} />
      </p>
      <pre>{`$ ${check.command}\n${check.tail}`.trimEnd()}</pre>
    </figure>
  )
}
