/** Runs commands of the installed packages and prints a line about how each went. */
import { spawn } from 'node:child_process'
import { delimiter, join } from 'node:path'
import { root } from './root.mjs'

/** @typedef {{ name: string, output: string }} Failure */

/**
 * Runs commands side by side. Their output is kept until the end; a single command shows it at once.
 * @param {Record<string, string>} steps command lines by name
 */
export async function runSteps(steps) {
  const alone = Object.keys(steps).length === 1
  /** @type {Failure[]} */
  const failures = []
  await Promise.all(
    Object.entries(steps).map(async ([name, command]) => {
      const started = performance.now()
      const { status, output } = await run(command, alone)
      if (status !== 0) failures.push({ name, output })
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      console.log(`${status === 0 ? '✓' : '✗'} ${name}, ${seconds} s`)
    }),
  )
  return failures
}

/**
 * Shows what went wrong and sets the exit code.
 * @param {Failure[]} failures
 */
export function finish(failures) {
  for (const { name, output } of failures) if (output) console.log(`\n── ${name} ──\n\n${output.trim()}`)
  if (failures.length === 0) return
  console.log(`\nFailed: ${failures.map(({ name }) => name).join(', ')}.`)
  process.exitCode = 1
}

/**
 * @param {string} command
 * @param {boolean} shown
 * @returns {Promise<{ status: number | null, output: string }>}
 */
function run(command, shown) {
  return new Promise(resolve => {
    const child = spawn(command, {
      cwd: root,
      shell: true,
      stdio: ['ignore', shown ? 'inherit' : 'pipe', shown ? 'inherit' : 'pipe'],
      env: { ...process.env, PATH: join(root, 'node_modules/.bin') + delimiter + process.env.PATH },
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr])
      stream?.setEncoding('utf8').on('data', text => {
        output += text
      })
    child.on('close', status => resolve({ status, output }))
  })
}
