import type { Content, Refusal } from './moves'

/** How one vendor's engine asks its models, and what it gets to hear. */
export interface ModelService {
  /** The path of its requests. */
  path: string
  read(request: string): { model: string; history: Told[]; isForTitle?: boolean }

  /** An answer is a stream of events: what comes first, each piece of content, and what comes last. */
  begin(model: string): StreamEvent[]
  write(content: Content, index: number): StreamEvent[]
  end(contents: readonly Content[]): StreamEvent[]

  refuse(reason: Refusal): { status: number; body: object }
}

/** What the model has been told so far, the oldest first. Its own words are left out. */
export interface Told {
  by: 'person' | 'tool'
  text: string
}

export interface StreamEvent {
  type: string
  [field: string]: unknown
}

/** The pieces in which a model writes. */
export const piecesOf = (text: string) => text.split(/(?<= )/)

export const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
