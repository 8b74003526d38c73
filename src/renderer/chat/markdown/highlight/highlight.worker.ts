/** Colours code beside the page, so that no keystroke waits for it. */
import highlighter from 'highlight.js/lib/common'
import { type Token, tokensOf } from './tokens'

export interface HighlightRequest {
  id: number
  code: string
  language: string
}

export interface HighlightAnswer {
  id: number
  /** Missing for a language that nobody knows here. */
  tokens?: Token[]
}

addEventListener('message', ({ data: { id, code, language } }: MessageEvent<HighlightRequest>) => {
  const answer: HighlightAnswer = { id }
  if (highlighter.getLanguage(language))
    answer.tokens = tokensOf(highlighter.highlight(code, { language, ignoreIllegals: true }).value)
  postMessage(answer)
})
