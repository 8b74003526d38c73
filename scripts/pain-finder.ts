/**
 * `pain-finder [--json] [--now <time>] [--no-write]`: ranks the pains of the week that ends then, with the detectors of
 * this checkout. It never writes, asked or not: a report of today would keep the application from making its own.
 */
import { readingPainFinder } from './lib/readingPainFinder'
import { runScript } from './lib/runScript'

runScript(
  { options: { json: { type: 'boolean' }, now: { type: 'string' }, 'no-write': { type: 'boolean' } } },
  async context => {
    const { json, now: given } = context.values
    const now = given === undefined ? Date.now() : Date.parse(given)
    if (Number.isNaN(now)) throw new Error('--now takes a time such as 2026-10-18T04:00:00Z.')
    const report = await readingPainFinder(context).run({ now, write: false })
    const lines = report.pains.map(
      ({ rank, id, score, owner, title }) => `${rank}. ${id} (score ${score}, ${owner}): ${title}`,
    )
    console.log(json ? JSON.stringify(report, null, 2) : lines.join('\n') || 'No pains were found.')
    return 0
  },
)
