import { useState } from 'react'
import { saveErrorText } from '../../ui/plainErrorText'

/** A section's request, and the one line that tells how it went. The work answers that line, or rejects. */
export function useOutcome() {
  const [{ isBusy, text, hasFailed }, setState] = useState({ isBusy: false, text: '', hasFailed: false })
  async function attempt(failure: string, work: () => Promise<string>): Promise<void> {
    setState({ isBusy: true, text: '', hasFailed: false })
    try {
      setState({ isBusy: false, text: await work(), hasFailed: false })
    } catch (error) {
      setState({ isBusy: false, text: saveErrorText(error, failure), hasFailed: true })
    }
  }
  return { isBusy, attempt, outcome: text && <p role={hasFailed ? 'alert' : 'status'}>{text}</p> }
}

/** The answer of a request that went well. */
export async function orThrow<Answer extends { ok: boolean; error?: string }>(request: Promise<Answer>) {
  const answer = await request
  if (!answer.ok) throw new Error(answer.error)
  return answer
}
