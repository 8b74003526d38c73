import { messageOf } from '../../lib/base/errors'
import { isNotServed } from '../chat/composer/isNotServed'

export const NOT_AVAILABLE = 'This isn’t available in this version of Nuvro.'

/** What a panel says of a call that was rejected. */
export const thrownText = (error: unknown, fallback: string): string =>
  isNotServed(error) ? NOT_AVAILABLE : messageOf(error) || fallback

/** The same for panels that never show a rejection's own words. */
export const unavailableOr = (error: unknown, sentence: string): string =>
  isNotServed(error) ? NOT_AVAILABLE : sentence
