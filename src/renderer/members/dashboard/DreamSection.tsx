import { useState } from 'react'
import { useStore } from 'zustand'
import type { MemberDreamPreview } from '../../../types'
import { MarkdownText } from '../../chat/markdown'
import { useWorkbench } from '../../frame'
import { Button, Dialog, Disclosure } from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { dreamReviewRuns, startDreamReview } from './dreamReviews'
import type { TeammateProps } from './TeammateDashboard'
import { orThrow, useOutcome } from './useOutcome'

/** The teammate looks back on its memories. The person sees and picks all that is sent for it. */
export function DreamSection({ projectId, projectPath, member: { slug, name } }: TeammateProps) {
  const { bridge } = useWorkbench()
  const key = `${projectId}:${slug}`
  const address = { projectId, projectPath, slug }
  const run = useStore(dreamReviewRuns, runs => runs[key])
  const [preview, setPreview] = useState<MemberDreamPreview>()
  const [picked, setPicked] = useState<string[]>([])
  const { isBusy, attempt, outcome } = useOutcome()

  const prepare = () =>
    attempt('Could not read their memories.', async () => {
      const answer = await orThrow(bridge.prepareMemberDream(address))
      setPreview(answer.preview)
      setPicked(answer.preview?.sources.map(({ id }) => id) ?? [])
      return ''
    })
  function review({ id: previewId }: MemberDreamPreview): void {
    setPreview(undefined)
    void startDreamReview(key, () =>
      bridge.reviewMemberDream({ ...address, previewId, selectedSources: picked, approved: true }),
    )
  }

  return (
    <section>
      <h3>Memory</h3>
      {!run && (
        <p>
          <bdi>{name}</bdi> can look back on past work and propose what to do differently. Nothing changes by
          itself.
        </p>
      )}
      {run?.status === 'complete' && <MarkdownText text={run.review.proposal} />}
      {run?.status === 'failed' && (
        <p role="alert">{plainErrorText(run.error, 'The review did not finish. Try again.')}</p>
      )}
      {outcome}
      <div className="members-dashboard-actions">
        <Button
          size="small"
          busy={isBusy || run?.status === 'running'}
          busyLabel="Reviewing…"
          onClick={prepare}
        >
          Review memories
        </Button>
      </div>
      {preview && (
        <Dialog
          open
          onOpenChange={() => setPreview(undefined)}
          title={`Review ${name}'s memories`}
          description="What you pick is sent to Nuvro for one review, which uses credits."
          actions={
            <Button look="primary" disabled={picked.length === 0} onClick={() => review(preview)}>
              Send for review
            </Button>
          }
        >
          {preview.sources.map(({ id, file, text }) => (
            <div key={id} className="members-dream-source">
              <input
                type="checkbox"
                aria-label={`Send ${file}`}
                checked={picked.includes(id)}
                onChange={({ target }) =>
                  setPicked(target.checked ? [...picked, id] : picked.filter(other => other !== id))
                }
              />
              <Disclosure heading={file}>
                <pre>{text}</pre>
              </Disclosure>
            </div>
          ))}
        </Dialog>
      )}
    </section>
  )
}
