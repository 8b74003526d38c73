import { useRef, useState } from 'react'
import { answerOrRefuse } from '../../lib/base/answers'
import type { Result } from '../../types'
import { toolErrorText } from '../ui/plainErrorText'

/** One request at a time, and a line for its failure. `otherwise` is used if the error has no text. */
export function useRequest(otherwise: string) {
  const [state, setState] = useState<{ isWorking: boolean; error?: string }>({ isWorking: false })
  const isRunning = useRef(false)

  /** Returns the answer if it succeeded. Never rejects. */
  async function send<Answer extends Result>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    if (isRunning.current) return
    isRunning.current = true
    setState({ isWorking: true })
    const answer: Result = await answerOrRefuse(work, otherwise)
    isRunning.current = false
    setState({ isWorking: false, error: answer.ok ? undefined : toolErrorText(answer.error, otherwise) })
    return answer.ok ? (answer as Answer) : undefined
  }
  return { ...state, send }
}

export const Warning = ({ children }: { children?: string }) =>
  children && (
    <p className="apps-note" data-tone="warn" role="alert">
      {children}
    </p>
  )
