/** What the summaries of a page share: one read gives a sentence to say and a text to copy. */
import type { Fields } from '../../../base/json/fields'
import type { FrontPage } from '../../actions/browser/frontTab'
import type { Desktop } from '../../actions/desktop'
import { compactVoiceText } from '../../actions/words'
import type { PageAction } from '../bridge'
import { copyText } from '../copies'

export interface Summary {
  text: string
  observed: FrontPage & Fields
  found: string
  copied: string
}

type Read = (desktop: Desktop) => Promise<Summary>

export const telling =
  (read: Read): PageAction =>
  async desktop => {
    const { text, observed, found } = await read(desktop)
    return { message: found, observed: { ...observed, characterCount: text.length } }
  }

export const copying =
  (read: Read): PageAction =>
  async desktop => {
    const { text, observed, copied } = await read(desktop)
    return copyText(desktop, text, copied, observed)
  }

/** `things` is plural, also for one. */
export const sentences = (count: number, things: string, first: string) => ({
  found: `Found ${count} ${things}. ${first}.`,
  copied: `Copied ${count} ${things}.`,
})

/** The first of these that isn't empty, short enough to be said. */
export const spokenName = (...names: string[]): string => compactVoiceText(names.find(Boolean), 120)

export const CONTROL_TEXTS = { tag: 30, role: 30, type: 30, label: 120 }

/** Such as "input/checkbox/role=switch: Dark mode". */
export function kindAndLabel({ tag, role, type, label }: Record<keyof typeof CONTROL_TEXTS, string>): string {
  const kind = [tag, type !== tag && type, role && `role=${role}`].filter(Boolean).join('/')
  return `${kind}: ${label || '(unlabeled)'}`
}

/** Such as " [disabled, readonly]". */
export function flagged(...flags: (string | false | null)[]): string {
  const set = flags.filter(Boolean).join(', ')
  return set && ` [${set}]`
}
