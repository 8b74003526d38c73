import { useState } from 'react'
import { PERSON } from '../../../lib/feed/view/conversation'
import { Face, Problem } from '../parts'
import { useFeed, useView } from '../sessionContext'
import { FeedReplyForm } from '../talk/FeedReplyForm'

/** The person's own line at the top of the feed. */
export function PostForm() {
  const { client, comments } = useFeed()
  const { post, postMax } = useView(state => state.abilities)
  const [error, setError] = useState<string | null>(null)
  if (!client.isLocal && !post) return null

  async function send(words: string) {
    const failure = await comments.post(words)
    setError(failure)
    return failure === null && 'again'
  }

  return (
    <div className="feed-post">
      <Face who={PERSON} size={36} />
      <div>
        <FeedReplyForm label="Tell or ask the team" maxLength={postMax} onReply={send} />
        <Problem>{error}</Problem>
      </div>
    </div>
  )
}
