/** What all actions on a field share on this side: their spoken arguments, the way to the page, and the gist of its answer. */
import { setTimeout as pause } from 'node:timers/promises'
import { type Fields, numberOf } from '../../../base/json/fields'
import type { FrontPage } from '../../actions/browser/frontTab'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { asText, cleanText, compactVoiceText } from '../../actions/words'
import { askPage, bounded, reasonOf } from '../bridge'
import controls from '../page/controls.page.js?raw'
import formFields from '../page/formFields.page.js?raw'
import { pageCode } from '../pageScript'
import field from './field.page.js?raw'
import type { FieldRule } from './fieldRule'
import look from './look.page.js?raw'
import region from './region.page.js?raw'

/** Within this, a page has drawn what was done to it. */
const DRAWING_MS = 50

export interface FieldRequest {
  /** A function of the page code, and what it takes after the rule. */
  run: [name: string, ...args: unknown[]]
  rule: FieldRule
  unparsed: string
  /** Without `refusal`, the caller checks the answer. */
  refusal?: (code: string, label: string) => string
  /** Said where the page refused without a code. */
  noCode?: string
  /** What a refusal tells in place of the label. */
  refusalFacts?: (code: string, label: string) => Fields
}

export type FieldAnswer = Awaited<ReturnType<ReturnType<typeof fieldScript>>>

/** The way to ask a family's page code. */
export function fieldScript(...files: string[]) {
  const call = pageCode(controls, formFields, look, field, region, ...files)

  return async function askField(desktop: Desktop, request: FieldRequest) {
    const {
      run: [name, ...args],
      rule,
      unparsed,
      refusal,
      noCode = 'unsupported field',
      refusalFacts,
    } = request
    const { front, page } = await askPage(desktop, call(name, rule, ...args), unparsed)
    if (page.isLookDue === true) {
      await pause(DRAWING_MS)
      // If the person has left the browser meanwhile, the first answer stays.
      Object.assign(page, (await askPage(desktop, call('lookAgain'), unparsed).catch(() => undefined))?.page)
    }
    const element = bounded(page, { label: 120, tag: 30, role: 30, type: 30 })
    const [{ label }, { query }] = [element, rule]
    if (refusal && page.ok !== true) {
      const code = reasonOf(page, noCode)
      const facts = refusalFacts?.(code, label) ?? { label }
      fail(refusal(code, label), {
        observed: { frontApp: front.frontApp, ...(query && { query }), ...facts },
      })
    }
    const match = query && { query, index: numberOf(page.index) || null, matchScore: numberOf(page.score) }
    /** `name` is how a sentence calls the field, and empty for a focused one without a label. */
    return { front, page, name: label || query || '', observed: { ...front, ...element, ...match } }
  }
}

/** For an action that only looks, this is no failure. */
export const noFieldFocused = (front: FrontPage): Done => ({
  message: 'No browser field is focused.',
  observed: { ...front, active: false },
})

export const fieldName = (query: unknown, missing = 'Missing browser field name.'): string =>
  compactVoiceText(query, 120) || fail(missing)

export const fieldText = (text: unknown, missing: string): string => cleanText(text, 500) || fail(missing)

/** Case-sensitive. */
export function oneOf(words: readonly string[], spoken: unknown, unsupported: string): string {
  const word = asText(spoken).trim()
  return words.includes(word) ? word : fail(unsupported)
}

/** Called before the browser is asked anything. */
export function refuseWhen(words: RegExp, spoken: string, refusal: string): void {
  if (words.test(spoken)) fail(refusal)
}

/** Leaves out empty words. */
export const sentence = (...words: string[]): string => `${words.filter(Boolean).join(' ')}.`

/** Null for what is no number. */
export const numbersIn = (page: Fields, ...names: string[]): Fields =>
  Object.fromEntries(names.map(name => [name, numberOf(page[name])]))

export const flagsIn = (page: Fields, ...names: string[]): Fields =>
  Object.fromEntries(names.map(name => [name, page[name] === true]))
