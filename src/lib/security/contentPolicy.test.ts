import { expect, test } from 'vitest'
import { createCspHeaderBuilder } from './contentPolicy'

const directive = (policy: string, name: string) =>
  policy.split('; ').find(text => text.startsWith(`${name} `))

test('a packaged page runs its own scripts only, whatever the environment adds', () => {
  const policy = createCspHeaderBuilder({ devConnectSources: () => 'https://evil.example' })()
  expect(directive(policy, 'script-src')).toBe("script-src 'self'")
  expect(policy).not.toContain('evil')
})

test('a development page also reaches its server, and what the environment lists at that moment', () => {
  let listed = ''
  const buildCspHeader = createCspHeaderBuilder({
    devOrigin: 'https://dev.example:8443',
    devConnectSources: () => listed,
  })
  expect(directive(buildCspHeader(), 'script-src')).toContain("'unsafe-eval' https://dev.example:8443")
  listed = 'http://a.example, ,ws://b.example'
  expect(directive(buildCspHeader(), 'connect-src')).toMatch(
    / https:\/\/dev\.example:8443 wss:\/\/dev\.example:8443 .* http:\/\/a\.example ws:\/\/b\.example$/,
  )
})
