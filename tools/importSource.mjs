import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from './root.mjs'

/**
 * Runs a TypeScript file as the tests do, so that `import.meta.url` and `import.meta.glob` mean the same in it. After
 * the file has run, it can't import anything more.
 * @param {string} file
 * @returns {Promise<any>} its exports
 */
export async function importSource(file) {
  const { NODE_ENV } = process.env
  const { module } = await runnerImport(join(root, file), { root, logLevel: 'warn' })
  // Vite sets this variable, and this process may become the application.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV
  return module
}
