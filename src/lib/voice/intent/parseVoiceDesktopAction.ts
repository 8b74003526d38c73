/**
 * Turns a sentence into at most one action. It only proposes: the person confirms each action, and the main process
 * checks it again. Pages load this module with `import()`.
 */
import type { VoiceDesktopActionBasePayload } from '../../../types'
import { collapseSpaces } from '../../base/text/plainText'
import {
  declinedControlRequests,
  declinedNamedLinkCopies,
  focusedControlParsers,
  namedControlParsers,
} from './browser/controls'
import { fieldChoiceParsers } from './browser/fieldChoices'
import { declinedFieldRequests, fieldReadingParsers } from './browser/fieldReading'
import { fieldTextParsers, namedFieldTextParser } from './browser/fieldText'
import { pageFocusParsers } from './browser/pageFocus'
import { pageAddressParsers, pageCopyParsers, pageReadingParsers } from './browser/pageReading'
import { calendarSearchParser, reminderParser } from './calendar'
import { clipboardParsers, writeClipboardParser } from './desktop/clipboard'
import { finderParsers } from './desktop/finder'
import { keyParsers, typeTextParser } from './desktop/keys'
import { openingParsers } from './desktop/opening'
import { pointerParsers } from './desktop/pointer'
import { looseSearchParser, searchParsers, webSearchParser } from './desktop/searches'
import { shortcutParser } from './desktop/shortcuts'
import { computerStatusParser, windowParsers } from './desktop/windows'
import { type Parser, reserve } from './grammar/parser'
import { soundParsers } from './sound'
import { teamLoopParsers } from './teamLoop'

/** What people say before a request. "I need to type faster" only tells of something. */
const LEAD =
  /^(?:(?:um|uh|er|and|also|hey|ok|okay|alright|great|yes|yeah|well|first(?: of all)?(?! tab)|so|just|now|then|quickly|please|let's|go ahead and|(?:can|could|would|will) you|i(?:'d like| would like| want| need)(?: you to| to(?! (?:type|search for)\b))),? )+/i

/** Also said at the end of a request, but "remind me to make time for me" means it. */
const FOR_ME = /(?<!\bremind.*),? for me(?=(?:,? (?:please|thanks|thank you|now))*[?.!]*$)/i

export function parseVoiceDesktopAction(
  said: string,
  now = new Date(),
): { payload: VoiceDesktopActionBasePayload } | undefined {
  const sentence = collapseSpaces(said).replace(LEAD, '').replace(FOR_ME, '')
  for (const parse of parsers) {
    const payload = parse(sentence, now)
    if (payload) return payload === 'stop' ? undefined : { payload }
  }
  return undefined
}

/** The first that accepts decides, so the order runs from the most particular phrasings to those that take any words. */
const parsers: Parser[] = [
  reminderParser,
  reserve('type', typeTextParser, namedFieldTextParser),
  reserve('search [the] (web|internet) for', webSearchParser),
  ...openingParsers,
  shortcutParser,
  ...focusedControlParsers,
  ...fieldReadingParsers,
  ...fieldTextParsers,
  ...fieldChoiceParsers,
  ...teamLoopParsers,
  ...finderParsers,
  ...clipboardParsers,
  ...pointerParsers,
  ...pageCopyParsers,
  ...namedControlParsers,
  ...pageReadingParsers,
  ...pageFocusParsers,
  ...declinedNamedLinkCopies,
  ...pageAddressParsers,
  ...declinedFieldRequests,
  ...declinedControlRequests,
  ...windowParsers,
  ...keyParsers,
  ...searchParsers,
  ...soundParsers,
  calendarSearchParser,
  computerStatusParser,
  writeClipboardParser,
  typeTextParser,
  webSearchParser,
  looseSearchParser,
]
