import type { Content, Refusal } from './moves'

/** How the engines of one vendor ask their models, and what they get to hear. */
export interface ModelService {
  /** The path of its requests. */
  path: string
  read(request: string): Question
  /** An answer as a stream of events: what comes first, each piece of content, and what comes last. */
  begin(model: string): StreamEvent[]
  write(content: Content, index: number): StreamEvent[]
  end(contents: readonly Content[]): StreamEvent[]
  refuse(reason: Refusal): { status: number; body: object }
}

export interface Question {
  model: string
  /** What the person wrote last. */
  message: string
  /** What its tools have given back to the model since then. */
  results: string[]
}

export interface StreamEvent {
  type: string
  [field: string]: unknown
}

/** Engines put notes of their own around the person's words. */
export const isOfPerson = (text: string) => !/^\s*</.test(text)

/** The pieces in which a text is told. */
export const piecesOf = (text: string) => text.split(/(?<= )/)
