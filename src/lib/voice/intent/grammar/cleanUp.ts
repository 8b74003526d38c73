/** Turns what a phrasing captured into a field of an action. Letter case is kept. */
import { collapseSpaces, cutText } from '../../../base/text/plainText'
import type { Reader } from './parser'
import { mentions, removeMentions } from './phrase'

type Step = (text: string) => string

export const trimQuotes: Step = text => text.replace(/^['"]|['"]$/g, '')
export const stripEndMarks: Step = text => text.replace(/(?<![?.!])[?.!]+$/, '')
export const stripCourtesy = strip('for me')
export const stripPlace = strip('(on|in|from|of) THE-PAGE')
const usualSteps = [trimQuotes, stripCourtesy]

export function strip(...phrases: string[]): Step {
  return text => removeMentions(text, ...phrases)
}

/** Removes end marks last. Declines an empty text and the `bare` words; others are cut to `cap`. */
export function cleanText(bare: string, cap: number, steps = usualSteps): Reader<string> {
  return ({ captured }) => {
    const text = collapseSpaces(stripEndMarks(steps.reduce((rest, step) => step(rest), captured)))
    return !text || mentions(text, `^(${bare})$`) ? null : cutText(text, cap)
  }
}

/**
 * Pages find a name by any part of a label, so "the" as a name would hit the field "Other", and "the second link" one that
 * is called "Second opinion".
 */
export function cleanName(bare: string, steps = usualSteps, cap = 120): Reader<string> {
  const read = cleanText(
    `${bare}|the|an?|this|that|these|those|my|your|our|its|current|first|second|third|fourth|fifth|other|every|each|any|both|same|whole|entire`,
    cap,
    steps,
  )
  return heard => {
    const name = read(heard)
    return name && mentions(name, 'SEVERAL-THINGS') ? null : name
  }
}
