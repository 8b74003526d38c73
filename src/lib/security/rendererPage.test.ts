import { expect, test } from 'vitest'
import { createRendererPageTest, devServerOrigin } from './rendererPage'

const pageFile = '/opt/nuvro app/dist/index.html'

test.each([
  ['the page', 'file:///opt/nuvro%20app/dist/index.html', true],
  ['with a query and a fragment', 'file:///opt/nuvro%20app/dist/index.html?a=1#chat', true],
  ['written another way', 'file:///opt/nuvro%20app/dist/x/%2E%2E/index.html', true],
  ['another file beside it', 'file:///opt/nuvro%20app/dist/index.htm', false],
  ['a file on another machine', 'file://server/opt/nuvro%20app/dist/index.html', false],
  ['the development server', 'http://localhost:5173/', false],
  ['nothing', '', false],
])('a packaged build trusts only its own file: %s', (_, address, trusted) => {
  expect(createRendererPageTest({ pageFile })(address)).toBe(trusted)
})

test.each([
  ['the configured server', 'http://127.0.0.1:4000', 'http://127.0.0.1:4000/any?path#x', true],
  ['the usual server beside it', 'http://127.0.0.1:4000', 'http://localhost:5173/', true],
  ['another port', 'http://127.0.0.1:4000', 'http://127.0.0.1:4001/', false],
  ['no server named', undefined, 'http://localhost:5173/', true],
  ['a server named without its scheme', 'localhost:4000', 'data:text/html,hello', false],
])('a development build trusts its servers: %s', (_, configured, address, trusted) => {
  const isTrusted = createRendererPageTest({ pageFile, devOrigin: devServerOrigin(configured) })
  expect(isTrusted(address)).toBe(trusted)
})
