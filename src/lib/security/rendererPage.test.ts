import { expect, test } from 'vitest'
import { createRendererPageTest, devServerOrigin } from './rendererPage'

const pageAddress = 'http://app.localhost/index.html'

test.each([
  ['the page', 'http://app.localhost/index.html', true],
  ['with a query and a fragment', 'http://app.localhost/index.html?a=1#chat', true],
  ['written another way', 'http://app.localhost/x/%2E%2E/index.html', true],
  ['another file beside it', 'http://app.localhost/index.htm', false],
  ['another port', 'http://app.localhost:8080/index.html', false],
  ['the file on disk', 'file:///opt/nuvro/dist/page/index.html', false],
  ['the development server', 'http://localhost:5173/', false],
  ['nothing', '', false],
])('a packaged build trusts only its own page: %s', (_, address, trusted) => {
  expect(createRendererPageTest({ pageAddress })(address)).toBe(trusted)
})

test.each([
  ['the configured server', 'http://127.0.0.1:4000', 'http://127.0.0.1:4000/any?path#x', true],
  ['the usual server beside it', 'http://127.0.0.1:4000', 'http://localhost:5173/', true],
  ['another port', 'http://127.0.0.1:4000', 'http://127.0.0.1:4001/', false],
  ['no server named', undefined, 'http://localhost:5173/', true],
  ['a server named without its scheme', 'localhost:4000', 'data:text/html,hello', false],
])('a development build trusts its servers: %s', (_, configured, address, trusted) => {
  const isTrusted = createRendererPageTest({ pageAddress, devOrigin: devServerOrigin(configured) })
  expect(isTrusted(address)).toBe(trusted)
})
