/**
 * Adds the shell's addresses to a page's content policy, which may allow only the page's own sources: the line to the
 * main process and, if the policy allows pictures from the disk, the address under which the shell shows them.
 */
import { PICTURE_ORIGIN } from './addresses'
import type { ResponseHeaders } from './session'

export function allowLine(headers: ResponseHeaders, address: string): ResponseHeaders {
  return Object.fromEntries(
    Object.entries(headers).map(([name, values]) => [
      name,
      name.toLowerCase() === 'content-security-policy'
        ? values.map(policy => withPictures(withSource(policy, address)))
        : values,
    ]),
  )
}

const withPictures = (policy: string): string =>
  policy.replace(/(img-src[^;]*\s)file:/i, `$1${PICTURE_ORIGIN}`)

function withSource(policy: string, address: string): string {
  const directives = policy.split(';').map(directive => directive.trim())
  const named = (name: string) =>
    directives.findIndex(directive => directive.split(/\s/, 1)[0]?.toLowerCase() === name)
  // A sandboxed document runs foreign code, which must not reach the main process.
  if (named('sandbox') >= 0) return policy
  const connect = named('connect-src')
  const fallback = named('default-src')
  if (connect < 0 && fallback < 0) return policy
  const [, ...sources] = directives[connect < 0 ? fallback : connect]!.split(/\s+/)
  const allowed = ['connect-src', ...sources.filter(source => source !== "'none'"), address].join(' ')
  if (connect < 0) directives.push(allowed)
  else directives[connect] = allowed
  return directives.filter(Boolean).join('; ')
}
