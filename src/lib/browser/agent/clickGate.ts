/** Refuses clicks that a person would want to approve first. Signing in is allowed, as an agent must get that far. */
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { normalizeWords, PRICE, RISKY_NAMES, riskyPath } from './riskWords'

/** What a click or a key would hit. */
export interface ElementDescription {
  /** The only field, when nothing would be hit. */
  missing?: true
  tag?: string
  type?: string
  role?: string
  label?: string
  /** The element's name, id and the like. */
  extra?: string
  href?: string
  autocomplete?: string
  inForm?: boolean
  /** The form's address and names, and what its buttons say. */
  formText?: string
  pageUrl?: string
  searchForm?: boolean
  isField?: boolean
  isSubmit?: boolean
}

const AGENT_RISK_WORDS =
  /\b(?:pay|payment|buy|purchase|check ?out|place order|order|confirm|approve|authorize|send|post|delete|submit|subscribe|donate|charge)\b/
const ASK = 'Ask the person first.'

/** The refusal, or an empty text when the agent may go ahead. `enter` is a press of Enter, which sends a field's form. */
export function agentClickBlock(target: ElementDescription | null | undefined, enter = false): string {
  if (!target || target.missing) return ''
  const { tag, label = '', extra, href = '' } = target
  if (tag === 'iframe' || tag === 'frame')
    return `The focus is inside an embedded frame that Nuvro cannot check. ${ASK}`
  // A field's label is what was typed into it, and so tells nothing.
  if (target.isField) return looksLike(enter && target.inForm && riskOfForm(target), 'button')

  // Enter on a checkbox doesn't tick it: it sends the form.
  const formWord = enter && tag === 'input' && target.inForm && !target.isSubmit && riskOfForm(target)
  if (formWord) return looksLike(formWord, 'button')

  const kind = kindOf(target)
  const word =
    firstOf(AGENT_RISK_WORDS, label) ||
    // On a link, a price only belongs to a product.
    (kind !== 'link' && PRICE.test(label) && 'payment') ||
    firstOf(RISKY_NAMES, extra) ||
    (target.isSubmit && riskOfForm(target))
  if (!word && tag === 'a' && !/^https?:/i.test(href))
    return `This link does not open a web page, so it could start another app. ${ASK}`
  return looksLike(word, kind)
}

function kindOf({ tag, type, role }: ElementDescription): string {
  if (role === 'switch') return 'switch'
  if (role === 'checkbox' || type === 'checkbox' || type === 'radio') return 'checkbox'
  return tag === 'a' || role === 'link' ? 'link' : 'button'
}

const riskOfForm = ({ searchForm, formText, pageUrl }: ElementDescription) =>
  !searchForm &&
  (firstOf(AGENT_RISK_WORDS, formText) ||
    firstOf(RISKY_NAMES, formText) ||
    (riskyPath(pageUrl) && 'checkout'))

const firstOf = (words: RegExp, text?: string) => words.exec(normalizeWords(text))?.[0]

const looksLike = (word: string | false | undefined, kind: string): string =>
  word ? `This looks like a ${capitalizeLabel(word)} ${kind}. ${ASK}` : ''
