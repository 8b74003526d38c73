/**
 * Checks the names of CSS classes. Stylesheets are global, so a class begins with the name of its area: `chat-message`,
 * `team-hub-roster`. A stylesheet may also refine a class that another area has. Names that aren't ours to choose (a
 * library's, or those in stored documents) are listed in the stylesheet, in a comment that reads "fixed classes: one
 * other".
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { root } from './root.mjs'

/** The classes of the icons, and of the page while it is dark. */
const everywhere = ['lucide', 'dark']

const folder = join(root, 'src/renderer')
const sheets = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(path => path.endsWith('.css'))
  .map(readSheet)
const owned = new Set(
  sheets.flatMap(({ area, classes }) => classes.filter(name => `${name}-`.startsWith(`${area}-`))),
)

for (const { path, area, classes, fixed } of sheets)
  for (const name of classes) {
    if (owned.has(name) || fixed.includes(name) || everywhere.includes(name)) continue
    console.log(`${path}: .${name} has to begin with "${area}-", or be named in /* fixed classes: … */`)
    process.exitCode = 1
  }

/** @param {string} path */
function readSheet(path) {
  const text = readFileSync(join(folder, path), 'utf8')
  const rules = text.replace(/\/\*.*?\*\/|"[^"]*"/gs, '')
  const selectors = rules.split(/[;}]/).map(piece => piece.slice(0, piece.lastIndexOf('{') + 1))
  return {
    path,
    area: (path.split(sep)[0] ?? '').replace(/[A-Z]/g, capital => `-${capital.toLowerCase()}`),
    classes: [...new Set(selectors.join().match(/(?<=\.)[a-z_][\w-]*/gi))],
    fixed: text.match(/(?<=fixed classes:)[^*]*/g)?.flatMap(names => names.split(/\s+/)) ?? [],
  }
}
