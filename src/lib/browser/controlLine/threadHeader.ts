/** How a call names its chat. An id that can't travel is left out, and the call then acts for no chat. */
import type { IncomingHttpHeaders } from 'node:http'
import { textOf } from '../../base/json/fields'

const HEADER = 'x-nuvro-thread'
const LONGEST = 1024

export function threadHeader(threadId = ''): Record<string, string> {
  const encoded = orEmpty(() => encodeURIComponent(threadId))
  return encoded && encoded.length <= LONGEST ? { [HEADER]: encoded } : {}
}

export function threadOf(headers: IncomingHttpHeaders): string {
  const encoded = textOf(headers[HEADER])
  return encoded.length <= LONGEST ? orEmpty(() => decodeURIComponent(encoded)) : ''
}

function orEmpty(convert: () => string): string {
  try {
    return convert()
  } catch {
    return ''
  }
}
