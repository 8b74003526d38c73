/** Lists the files of the checkout, and what their names tell. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './root.mjs'

const notOurs = /(^|\/)(node_modules|\.[^/]+)$|^(dist|test\/output)$/

/** @returns {string[]} paths from the application folder, with slashes */
export function sourceFiles(folder = '') {
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap(entry => {
    const path = folder + entry.name
    if (notOurs.test(path)) return []
    return entry.isDirectory() ? sourceFiles(`${path}/`) : [path]
  })
}

/**
 * Returns an area's tests: those in a folder of this name, and those with this name themselves.
 * @param {string} area
 * @param {string[]} files
 */
export function testsOf(area, files) {
  const ending = /\.test\.tsx?$/
  return files.filter(
    file =>
      ending.test(file) &&
      !file.startsWith('test/engines/') &&
      file.replace(ending, '').split('/').includes(area),
  )
}

/**
 * Returns pairs of names that a Mac's disk can't distinguish: files, folders, and modules, which are imported without
 * their ending.
 * @param {string[]} files
 */
export function caseClashes(files) {
  const names = files.flatMap(file => [
    ...file.split('/').map((_, index, parts) => parts.slice(0, index + 1).join('/')),
    file.replace(/\.(tsx?|jsx?|mjs|json)$/, ''),
  ])
  /** @type {Map<string, string>} */
  const seen = new Map()
  return [...new Set(names)].flatMap(name => {
    const other = seen.get(name.toLowerCase())
    seen.set(name.toLowerCase(), name)
    return other ? [[other, name]] : []
  })
}
